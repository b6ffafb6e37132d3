// What the player has open in a battle, against what comes from outside. Whatever meets: the menu comes back, the
// battle was reported once and as it went, and the next one is as good as the first.
#include <gmock/gmock.h>

#include <iterator>
#include <numeric>

#include "battle/camera/home_camera_controller.h"
#include "battle/contracts/battle_objects_container.h"
#include "battle/views/building_spot_view.h"
#include "battle/views/capture_point_view.h"
#include "battle/views/squad_view.h"
#include "client/testing/number_from.h"
#include "client/testing/online_journey.h"
#include "client/testing/partner.h"
#include "meta/server/meta_server.h"
#include "net/calls/match_calls.h"
#include "net/service/service_manager.h"
#include "platform/input/mouse.h"
#include "platform/scene/scenes.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/screen.h"
#include "protomodel/player/profile.h"
#include "simulation/flow/commands.h"
#include "simulation/squads/commands.h"
#include "ui/popups/something_went_wrong.h"

namespace game::launch {
namespace {

using namespace std::chrono_literals;
using battle::BattleMode;
using simulation::SurrenderCommand;

// A round is Fight, one thing opened, one event, then a plain battle to show that nothing stuck.
// IsOver and GiveUp let a round be brought to its end in whatever state the event left it.
class MeanwhileTest : public OnlineJourney {
 protected:
  // Waits for both sides, more than 60 frames here and the opponent fighting, since the steps
  // press keys and send the opponent's commands right after.
  void Fight() {
    SendEverybodyAway();
    _opponent = &AddPerson(BattleMode::PvpMode1X1);
    Meet(BattleMode::PvpMode1X1);
    ASSERT_TRUE(IsOnline());
    Until([this] { return Frame().Number() > 60 && _opponent->IsFighting(); }, "the first seconds");
  }

  // Won and Lost are running totals of the profile, so only the difference to a value read earlier
  // says anything.
  static int Won() { return MetaServer::Profile()->gameInfo->battlesWon; }
  static int Lost() { return MetaServer::Profile()->gameInfo->battlesLost; }

  // Whatever the backend has pushed comes before its next answer.
  void HearThePushes() {
    // Won and Lost read the client's own profile, so a round compares them only after this answer.
    const auto request = calls::GetProfile.Request(calls::GetProfile.Message());
    const auto answer = MetaServer::Instance()->Services()->SendRequest(request, 0);
    Until([&] { return answer.IsDone(); }, "an answer");
  }

  // The result window counts as over even while the battle is still open. GiveUp then does
  // nothing, so a round can call it again without a second surrender.
  bool IsOver() const { return !IsBattleOpen() || TopWindow() == "AnimatedGameOverUIView"; }
  void GiveUp() {
    if (!IsOver()) Game().SendCommand(SurrenderCommand());
  }

  // The one next to the player's squad.
  void CaptureASite() {
    const auto squad = BattleServices::Get<battle::BattleObjectsContainer>()->SquadViews();
    const auto own = *std::ranges::find_if(squad, [](auto one) { return one->IsOwnedByPlayer(); });
    Ref<views::BuildingSpotView> nearest;
    const auto distance = [&](auto one) {
      return Distance(one->GetTransform()->Position(), own->GetTransform()->Position());
    };
    // Spots without a capture point are passed over. The first one with a point is taken as it
    // comes, later ones only when strictly nearer.
    for (const auto& site : Scenes::FindComponents<views::BuildingSpotView>())
      if (site->RelatedCapturePoint() && (!nearest || distance(site) < distance(nearest))) nearest = site;
    Press(Key::Digit1);
    // The order is a click in the middle of the screen, so the camera has to stand over the point
    // first.
    camera::HomeCameraController::Instance()->LookAt(nearest->RelatedCapturePoint()->GetTransform()->Position(), true,
                                                     true);
    Wait(300ms);
    ClickAt(Screen::Size() * 0.5f, PointerButton::Secondary);
    Until([&] { return nearest->IsOwnedByTeam(); }, "the capture");
  }

  void LoseTheLine(std::chrono::milliseconds time) {
    Weather.isCut = true;
    Wait(time);
    Weather.isCut = false;
    // A battle that is over ends the wait too, as the thing opened may have been the result
    // itself.
    Until([this] { return IsOver() || (IsOnline() && !Find("ReconnectUIWindowCritical")); }, "the way back");
  }

  void LoseTheLineForGood() {
    if (IsOver()) return;
    AllowError("ReturnToMetaAfterReconnectFailed");
    Weather.isCut = true;
    HasNetwork = false;
    Click("ReconnectUIWindowCritical/ExitButton");
    ClickText(SomethingWentWrongPayload(SomethingWentWrongSeverity::GameplayDisconnect).ButtonText);
    // The line stays cut until the battle is closed. Given back earlier, it could bring the client
    // into the battle again, as in LoseTheLine.
    Until([] { return !IsBattleOpen(); }, "the battle's end");
    Weather.isCut = false;
    HasNetwork = true;
  }

  // Nothing of the last one lies over it or takes its keys.
  void ExpectACleanBattle() {
    StartBattle();
    Press(Key::Digit1);
    Expect("TroopsList/Selected");
    ClickAt(Screen::Size() * 0.5f + Vector2{0, 150}, PointerButton::Secondary);
    Until([] { return Commands<simulation::MoveCommand>().size() == 1; }, "the order's way");
    // A window left over from the last battle would take this key, and the squad would stay
    // selected.
    Press(Key::Escape);
    ExpectGone("TroopsList/Selected");
    const int won = Won();
    Win();
    ExpectLobby();
    EXPECT_EQ(Won(), won + 1);
  }

  // Not owned. Fight points it at a new person each round, so the events need Fight to have run.
  OnlinePerson* _opponent = nullptr;
};

// GAME_INTERRUPTIONS says how many pairs are tried; 63 are all of them.
TEST_F(MeanwhileTest, WhateverIsOpenABattleEndsInTheMenu) {
  struct Step {
    const char* name;
    std::function<void()> run;
  };
  const Step opened[] = {
      {"the keys' question",
       [&] {
         Press(Key::F10);
         Click("ControlsButton");
         ClickText("Reset the controls");
         Expect("ConfirmPopupUIWindow");
       }},
      {"the menu",
       [&] {
         Press(Key::F10);
         Expect("BattleMenuUIWindow");
       }},
      {"the last question",
       [&] {
         Press(Key::F10);
         Click("SurrenderButton");
         Expect("ExitWindow");
       }},
      {"a landing",
       [&] {
         Click("usa_machine_gun/Card");
         Expect("AvailableTargeting");
       }},
      {"a question about squads",
       [&] {
         Press(Key::Digit1);
         Press(Key::Delete);
         Expect("DisbandConfirmationTip");
       }},
      {"the rally point",
       [&] {
         Click("RallyPointModeOff");
         Expect("RallyPointMode");
       }},
      {"the construction menu",
       [&] {
         CaptureASite();
         Click("BuildingSpots/Pin/Pin");
         Expect("BuildingConstructionWidget/Choice");
       }},
      {"the result",
       [&] {
         // The battle is lost before the event comes, so the round counts as a defeat even when
         // the event is a victory.
         GiveUp();
         Expect("AnimatedGameOverUIView/ResultPage");
       }},
      {"the rewards",
       [&] {
         GiveUp();
         Click("ContinueButton");
         Expect("AnimatedGameOverUIView/RewardsPage");
       }},
  };
  const Step events[] = {
      {"a victory",
       [&] {
         if (!IsOver()) _opponent->Send(SurrenderCommand());
       }},
      {"a defeat", [&] { GiveUp(); }},
      {"the opponent goes", [&] { _opponent->Leave(); }},
      {"the line is gone for good", [&] { LoseTheLineForGood(); }},
      {"the line is gone for a moment", [&] { LoseTheLine(15s); }},
      {"the backend starts anew",
       [&] {
         AllowError("");
         RestartBackend();
         ServeMatches();
       }},
      {"an invitation", [&] { _opponent->partner->Ask(calls::SendTeamInvite, MetaServer::Profile()->Id(), {}); }},
  };
  constexpr int kOpened = std::size(opened), kEvents = std::size(events);
  // Both indexes come from the same i. As 9 and 7 share no factor, 63 rounds meet each pair once:
  // i = 10 gives the menu (10 % 9 = 1) and the line gone for good (10 % 7 = 3). With 9 and 6, only
  // 18 pairs would come up.
  static_assert(std::gcd(kOpened, kEvents) == 1, "or else some pairs never meet");

  StartClient({.player = "veteran", .checksScreens = false}, true);
  // By default nine rounds open each thing once. The first failure stops the loop, because the
  // rounds share one client and the next would start from a broken state.
  for (int i = 0, count = NumberFrom("GAME_INTERRUPTIONS", kOpened); i < count && !HasFailure(); ++i) {
    const auto& open = opened[i % kOpened];
    const auto& event = events[i % kEvents];
    SCOPED_TRACE(Format("{0}, then {1}", open.name, event.name));
    try {
      Fight();
      const int won = Won(), lost = Lost();
      open.run();
      // Has to be asked between the two steps, because the event itself may end the battle. The
      // comparison is by address, so the victory must stay first in events.
      const bool isVictory = !IsOver() && &event == &events[0];
      event.run();
      Wait(2s);
      if (!isVictory) GiveUp();
      ExpectLobby();
      ExpectMenu();
      HearThePushes();
      // One total moves by one and the other stays, so a battle reported twice or with the wrong
      // result shows here.
      EXPECT_EQ(Won() - won, isVictory ? 1 : 0);
      EXPECT_EQ(Lost() - lost, isVictory ? 0 : 1);
      ExpectACleanBattle();
    } catch (const std::exception& error) {
      ADD_FAILURE() << error.what();
    }
  }
}

}  // namespace
}  // namespace game::launch
