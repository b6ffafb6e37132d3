/*
 * Runs the whole client against backends that lack sections of the configuration, switch features
 * off or behave otherwise than usual, and checks what the player then sees. A test starts the
 * client with a JSON configuration, or restarts the backend with another, and then clicks controls
 * by name and waits for texts and marks. Where the outcome depends on the account, the profile is
 * edited at the backend while the client runs, and the screen has to follow. Missing sections go
 * through one table of cases.
 */
#include <gmock/gmock.h>

#include "backend/backend.h"
#include "client/testing/battle_journey.h"
#include "client/testing/partner.h"
#include "meta/server/meta_server.h"
#include "platform/lockstep/math/floating.h"
#include "protomodel/player/inventory/horn_of_plenty.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "simulation/buildings/building_systems.h"
#include "simulation/skills/modifiers.h"

namespace game {
namespace {

// What the stand-in does isn't all that a backend may do.
TEST_F(BattleJourney, AtAnotherBackendAPlayerSignsInSeesHisFriendsAndFights) {
  Start({.player = "veteran",
         .config = R"({"featureFlags": {"building_cards_meta": {"isEnabled": false}}})",
         .hasOtherBackend = true});
  auto partner = std::make_unique<Partner>(Settings());
  partner->Ask(calls::SendFriendInvite, MetaServer::Profile()->Id());
  Click("Invitation/ApplyButton");
  Until([&] { return MetaServer::Profile()->gameInfo->friends.Find(partner->Id); }, "a friend");
  // The friend goes before the restart, so the list has to show him as seen recently.
  partner = nullptr;

  Restart();
  Click("FriendsButton");
  Expect("MyFriends/OnlineStatusText", "Seen recently");
  Close();
  EXPECT_THAT(Log(), ::testing::Not(::testing::HasSubstr("using GetConfig RPC")));

  StartBattle();
  // The pillbox is put straight into the simulation for player 0. Its health modifier must exceed
  // 1 although building_cards_meta is off.
  const auto pillbox = simulation::InstantiateBuilding(Stage(), {lockstep::AssetIdOf("Battle/Buildings/usa/Pillbox")},
                                                       {30, 0, -60}, {}, lockstep::PlayerRef(0));
  EXPECT_GT(ToDouble(simulation::GetModifiers(Stage(), pillbox).health), 1);
  Win();
  ExpectLobby();
}

TEST_F(Journey, NothingCallsThePlayerToTroopsThatAreSwitchedOff) {
  Start({.player = "veteran"});
  const auto expect = [&](bool isCalled) {
    Until([&] { return static_cast<bool>(Find("TroopsButton/Mark")) == isCalled; }, isCalled ? "a call" : "no call");
  };
  // Leaves at most one card ready: all get 1000 shards, but only the named one gets subLevel 2. An
  // empty name matches no card, so all stay at 0.
  const auto makeReady = [&](const std::string& readyCard) {
    StandIn().EditProfile(MetaServer::Profile()->Id(), [&](protomodel::player::Profile& profile) {
      profile.currencies = {};
      profile.inventory->masteryPointsByCard = {};
      for (auto& [id, card] : profile.inventory->cards) {
        card.Set().subLevel = id == readyCard ? 2 : 0;
        card.Set().shards = 1000;
      }
    });
  };
  makeReady("");
  expect(false);
  makeReady("usa_pillbox");
  expect(true);
  RestartBackend(R"({"featureFlags": {"building_cards_meta": {"isEnabled": false}}})");
  expect(false);
  makeReady("germany_tank");
  expect(true);
  std::erase(MetaServer::Config()->common->nationsEnabled, protomodel::cards::Nation::Germany);
  // The function changes nothing; the call follows the edit of the configuration in place, after
  // which the mark for the German card must go.
  MetaServer::ModifyClientInfo([](auto&) {});
  expect(false);
}

struct Lack {
  const char* section;  // of the configuration, which the backend leaves out
  std::vector<const char*> way;
  const char* place;
  const char* text;            // is seen there
  const char* gone = nullptr;  // and this isn't
};

class OtherConfiguration : public Journey, public ::testing::WithParamInterface<Lack> {};

// The section becomes the test's name, so it must be unique in the table and hold only letters,
// digits and underscores.
INSTANTIATE_TEST_SUITE_P(
    , OtherConfiguration,
    ::testing::Values(
        Lack{"availableLocalizationConfig", {"SettingsButton"}, "StandaloneSettingsUIWindow", "English"},
        Lack{"dailyQuests", {"BattlePassButton", "DailyTab"}, "DailyPage", "No daily quests right now", "ChestBar"},
        Lack{"dailyQuestSettings", {"NewbieMarathonButton"}, "DayTitle", "Day 1", "TimerContainer"},
        Lack{"leaderboards", {}, kMenu, "Marathon", "LeaderboardStatus"},
        Lack{"oneTimeRewards", {"SubscriptionButton"}, "States", "Choose a plan to begin.", "TrialButton"},
        Lack{"shopItems", {"ShopButton"}, "ShopUIWindow/Title", "Shop", "Header/Plus"},
        Lack{"weeklyQuests", {"BattlePassButton", "WeeklyTab"}, "WeeklyPage", "No weekly quests right now", "Opens"}),
    [](const auto& run) { return run.param.section; });

TEST_P(OtherConfiguration, NothingIsShownOfWhatIsNotThere) {
  const auto& [section, way, place, text, gone] = GetParam();
  // Doubled braces come out of Format as single ones: "shopItems" gives {"shopItems": null}.
  Start({.player = "veteran", .config = Format(R"({{"{0}": null}})", section)});
  // An empty way, as for leaderboards, stays in the menu.
  for (const auto* const control : way) Click(control);
  Expect(place, text);
  if (gone) ExpectGone(gone);
}

TEST_F(Journey, TheMenuLeadsToNothingThatIsNotThere) {
  Start({.player = "veteran", .config = R"({"shopItems": null})"});
  Expect("RearSupportBanner");
  ExpectGone("SubscriptionButton");
  // Emptied while the menu is open, so the banner must vanish without a restart.
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](auto& profile) { profile.inventory->hornOfPlenty = {}; });
  ExpectGone("RearSupportBanner");
}

}  // namespace
}  // namespace game
