// Newcomers who do only what the tutorial shows them.
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <csignal>
#include <iterator>
#include <nlohmann/json.hpp>
#include <optional>
#include <random>
#include <set>
#include <thread>
#include <tuple>

#include "backend/backend.h"
#include "battle/content/engine_db.h"
#include "battle/contracts/battle_mode_provider.h"
#include "battle/input/input_controller.h"
#include "battle/views/view_helpers.h"
#include "client/testing/battle_journey.h"
#include "client/testing/folder_of_killed_client.h"
#include "client/testing/partner.h"
#include "client/testing/rewards.h"
#include "client/testing/seen_objects.h"
#include "client/testing/way_back.h"
#include "framework/locators/global_services.h"
#include "meta/server/meta_server.h"
#include "platform/assets/assets.h"
#include "platform/core/id_hash.h"
#include "platform/core/text.h"
#include "platform/graph/graph.h"
#include "platform/input/mouse.h"
#include "platform/input/touches.h"
#include "platform/lockstep/prototype.h"
#include "platform/lockstep/transform.h"
#include "platform/scene/scenes.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/rect_transform.h"
#include "platform/ui/screen.h"
#include "protomodel/player/profile.h"
#include "protomodel/rpc/rpcBase.proto.h"
#include "services/guidance/game_triggers.h"
#include "services/guidance/tutorial_controller.h"
#include "services/guidance/tutorial_facade.h"
#include "services/guidance/tutorial_step_data.h"
#include "services/guidance/tutorials_config.h"
#include "simulation/buildings/building.h"
#include "simulation/combat/commands.h"
#include "simulation/economy/capture_point.h"
#include "simulation/flow/players.h"
#include "simulation/model/runtime_config.h"
#include "simulation/squads/commands.h"
#include "simulation/squads/squad.h"
#include "tutorial/steps/tutorial_ui_window.h"
#include "tutorial/ui/mission_hub_element.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/windows/ui_service.h"

namespace game {
namespace {

using namespace std::chrono_literals;

// Plays the tutorial by what is on the screen. FollowUntil repeats one round: Act turns the arrow,
// dialogue or finger into a single gesture, and ClickThroughResult has its turn when Act finds
// none. A test gives the condition that ends the loop, and through _habit, _isPhone and
// _closesGame how this player behaves. _pictured and _steps belong to the fixture, so they outlast
// a Restart of the client within a test.
class TutorialJourney : public BattleJourney {
 protected:
  // Keeps _isPhone equal to the client's own setting, because Tap and Look choose between touches
  // and mouse or keys by that field. A test that calls Start for a phone itself has to set the
  // field before it uses FollowUntil.
  void Begin(bool isPhone = false, const std::string& config = "") {
    _isPhone = isPhone;
    Start({.player = "", .isPhone = isPhone, .config = config, .checksScreens = false});
  }

  // Does what is asked for: taps on what a character says and where the finger is, and looks around. What else is to be
  // done the screens say by their buttons. Says which node keeps it waiting when nothing goes on.
  void FollowUntil(const std::function<bool()>& isOver) {
    // A round waits 90 times 40 ms, which is 3.6 s, so 200 rounds give up after about 720 s of
    // waiting, not counting taps, pictures and habits.
    constexpr int kMostActions = 200;
    for (int i = 0; i < kMostActions && !isOver(); ++i) {
      // IsNewStep stands last because asking it also notes the step. During a battle it isn't
      // reached, so battle steps are neither noted nor interrupted. As a noted step is not new a
      // second time, a restart that comes back to the same step doesn't lead to another one.
      if (_closesGame && !IsBattleOpen() && IsNewStep()) Restart();
      TakePicture();
      // TakePicture may have waited 700 ms, in which the goal can be reached. Acting after that
      // could tap away the very screen that the test wants to look at.
      if (isOver()) return;
      // It runs in rounds 0, 8, 16 and so on. Since i starts anew with each call, a habit acts at
      // once when FollowUntil begins and then about every 29 s.
      if (_habit && i % 8 == 0) _habit();  // in between squads need time to carry out an order
      if (!Act()) ClickThroughResult();
      // A person lets his soldiers fight before the next order, and what other threads load needs real time.
      for (int frame = 0; frame < 90; ++frame) {
        Wait(40ms);
        std::this_thread::sleep_for(1ms);
      }
    }
    // The wait of the last round may have brought the goal, so it is asked for once more before
    // the failure.
    if (isOver()) return;
    Picture("stalled");
    // FAIL leaves this method alone, and the calling test goes on with its next line. A caller
    // that must not go on asks HasFailure, as PlayUntil does.
    FAIL() << "The tutorial doesn't go on: " << Join(Stalled(), "; ");
  }

  void ChooseBattle() {
    // Without the battle button some other screen lies over the menu, and closing it once has to
    // bring the menu back.
    if (!Find("BattleButton")) Close();
    Click("BattleButton");
    ClickText("Battles");
    Click("OneAgainstOne/Available");
    Click("StartBattleButton");
  }

  void ChooseNation(protomodel::cards::Nation nation) {
    // This goes straight to the server model and not through the screens. The change is
    // asynchronous, and what follows, such as starting a chapter with foreign cards, needs it to
    // be finished.
    const auto change = MetaServer::SetNation(nation);
    Until([&] { return change.IsDone(); }, "the nation");
  }

  // The first real battle, which still gives hints, by way of the screens.
  void BeginFirstFight() {
    ChooseBattle();
    ClickText("To battle");
  }

  // Collects the nodes at which the running graphs wait, or a graph's address when it names none,
  // and then the current step of the older tutorial. An empty list therefore means that neither
  // kind is under way. TakePicture uses the list as its key, a habit looks for step names in it,
  // and tests expect it to be empty after a battle is left.
  static std::vector<std::string> Stalled() {
    std::vector<std::string> all;
    for (const auto* const graph : graph::Graph::Running()) {
      auto places = graph->Waiting();
      if (places.empty()) places.push_back(graph->Address());  // it waits for an event
      std::ranges::move(places, std::back_inserter(all));
    }
    if (const auto steps = TutorialController::Instance(); steps && steps->CurrentTutorialStep)
      all.push_back(steps->CurrentTutorialStep->name);
    return all;
  }

  // Compares whole texts, so "Tap the marked ground to move there" isn't taken for "Tap the marked
  // ground twice to move there".
  bool HasTask(const std::string& text) const { return std::ranges::count(Texts("StandaloneHintElement"), text) > 0; }

  // On a desktop about one call in three presses a random key, and each call taps a random point.
  // With chance(100) and chance(80) the point lies between 0 and 99 percent of the width and
  // between 0 and 79 percent of the height.
  void DoNonsense() {
    constexpr Key kKeys[] = {Key::Digit1, Key::Digit2, Key::R, Key::T, Key::Q, Key::S, Key::D};
    const auto chance = [this](unsigned limit) { return static_cast<int>(_chance() % limit); };
    if (!_isPhone && chance(3) == 0) Keyboard::Press(kKeys[chance(std::size(kKeys))]);
    Wait(40ms);
    // Releases the whole list instead of remembering which key was pressed, if one was, so that
    // none stays held during the tutorial's next step.
    for (const auto key : kKeys) Keyboard::Release(key);
    const auto size = Screen::Size();
    Tap({size.x * static_cast<float>(chance(100)) / 100, size.y * static_cast<float>(chance(80)) / 100},
        chance(2) == 0 ? PointerButton::Primary : PointerButton::Secondary);
    Wait(200ms);
    // A random click or key may have opened the question whether to leave. It is closed again, as
    // it would otherwise lie over the battle.
    if (Find("ExitBattleUIWindow")) Close();
  }

  // Moves the view that way.
  bool Look(Vector2 way) {
    const auto middle = Screen::Size() * 0.5f;
    if (_isPhone) {
      // One step is 5 percent of the screen's height long, whatever the length of the given way,
      // and six of them make 30 percent. With a height of 1000 and the way (3, 4) the length is 5,
      // the factor 10 and the step (30, 40). The finger ends 180 to the left of the middle and 240
      // below it, because a view is dragged against the direction in which one wants to look.
      const auto step = way * (0.05f * Screen::Size().y / std::hypot(way.x, way.y));
      Touches::Press(0, middle);
      for (int i = 1; i < 7; ++i) {
        Touches::Move(0, middle - step * static_cast<float>(i));
        Wait(40ms);
      }
      Touches::Release(0);
    } else {
      // A desktop player holds one key for the larger part of the way, and a tie counts as up or
      // down. The way (1, -1) thus presses S, and (840, 0) presses D.
      const bool isAcross = std::abs(way.x) > std::abs(way.y);
      const auto key = isAcross ? (way.x > 0 ? Key::D : Key::A) : (way.y > 0 ? Key::W : Key::S);
      Keyboard::Press(key);
      Wait(400ms);
      Keyboard::Release(key);
    }
    return true;
  }

  // Sends his squads away for good, and lets go of them, unless that is locked.
  void ForgetSquads() {
    // Every part acts only if its control is there, so this can serve as a habit when no squad is
    // selected or the lesson locks the button. The confirmation is looked for after 100 ms because
    // it appears in answer to the tap. Escape comes last, to drop the selection and not the
    // confirmation.
    if (Find("Disband/Available")) Tap(MiddleOf("Disband/Available"), PointerButton::Primary);
    Wait(100ms);
    if (Find("DisbandConfirmationTip")) Click("DisbandConfirmationTip/Confirm");
    if (!_isPhone) Press(Key::Escape);
  }

  // Judges by the effect: a skill that was really used shows its cooldown. A locked one may take
  // the taps, but no such text appears within the 600 ms after the last of them.
  bool CanUseSkill(const std::string& button) {
    for (int i = 0; i < (_isPhone ? 2 : 1); ++i) {  // On a phone the first tap only explains it.
      Tap(MiddleOf(button), PointerButton::Primary);
      Wait(600ms);
    }
    return static_cast<bool>(Find(button + "/CooldownText"));
  }

  // The one that the tutorial speaks of.
  static void SendSquadsToFlag(int metresBehindIt) {
    // Gives the order as a command to the simulation, so it works whatever the tutorial allows the
    // mouse or finger to do. It needs a running battle, since both the squads and the flag are
    // read from its current frame.
    simulation::MoveCommand order;
    for (auto [entity, squad, player] : Frame().Filter<simulation::Squad, simulation::PlayerComponent>())
      if (player.value == Game().LocalPlayers().front()) order.selected.push_back(entity);
    for (auto [entity, point, place] : Frame().Filter<simulation::CapturePoint, lockstep::Transform3D>())
      if (point.idForFirstPlayer == simulation::CapturePointId::strategyB) order.target = place.position;
    // Behind means a smaller z: 0 sends the squads onto the flag itself, and 30 sends them 30
    // metres past it.
    order.target.z = order.target.z - metresBehindIt;
    Game().SendCommand(order);
  }

  std::function<void()> _habit;  // what he does in between
  bool _isPhone = false;
  bool _closesGame = false;  // at each new step outside of battles

 private:
  // The order of the questions matters. An arrow comes first because its target is out of sight
  // and can't be tapped before the view has moved. Dialogues come before the finger because they
  // wait for a tap of their own. False tells FollowUntil that no guidance was found, and then it
  // tries the result screens.
  bool Act() {
    if (const auto way = WayOfArrow()) return Look(*way);
    // The button's presence shows that the box waits for the player. The tap goes to the middle of
    // the box, which has to be enough to go on.
    for (const std::string box : {"DialogueWindow", "TutorialWindow"})
      if (Find(box + "/Continue")) return Tap(MiddleOf(box + "/Box"), PointerButton::Primary);
    if (Find("Buttons/Continue")) return Tap(MiddleOf("Buttons/Continue"), PointerButton::Primary);
    if (const auto point = FingerPoint()) {
      const auto tasks = Texts("StandaloneHintElement");
      // A task with the word "twice" gets one tap more before the usual one. Without it the player
      // would never carry out an order once the double tap is switched on.
      if (std::ranges::any_of(tasks, [](const auto& task) { return task.find(" twice") != std::string::npos; }))
        Tap(*point, PointerButton::Primary);
      // The hint with the right mouse button decides which button is used. On a phone Tap ignores
      // the choice and touches the screen.
      return Tap(*point, Find("RightButton") ? PointerButton::Secondary : PointerButton::Primary);
    }
    return false;
  }

  // From the middle of the screen, when an arrow leads to something out of sight.
  std::optional<Vector2> WayOfArrow() const {
    // Takes the arrow's place relative to the middle as the way to look. On a screen of 1920 by
    // 1080 an arrow at (1800, 540) gives (840, 0), so Look moves to the right.
    for (const char* const name : {"NavigationArrowElement/Pointer", "Window/Finger/Arrow", "NavigationArrow/Pointer"})
      if (const auto arrow = Find(name)) {
        const auto point = arrow->GetTransform()->Position();
        return Vector2{point.x, point.y} - Screen::Size() * 0.5f;
      }
    return std::nullopt;
  }

  // Takes the first finger that lies inside the screen. One on or beyond the edge is passed over
  // and the next name is tried, since a tap there would reach nothing.
  std::optional<Vector2> FingerPoint() const {
    for (const char* const name :
         {"Window/Finger", "NavigationArrowElement/Inner", "TutorialWidget/Finger", "NavigationArrow/Inner"})
      if (const auto finger = Find(name)) {
        const auto point = finger->GetTransform()->Position();
        const auto size = Screen::Size();
        if (point.x > 0 && point.x < size.x && point.y > 0 && point.y < size.y) return Vector2{point.x, point.y};
      }
    return std::nullopt;
  }

  // Corners 0 and 2 lie opposite each other, so their mean is the centre. The element has to be on
  // the screen when this is called, because the result of Find is used at once.
  Vector2 MiddleOf(const std::string& name) const {
    const auto corners = Find(name)->GetComponent<RectTransform>()->WorldCorners();
    const auto middle = (corners[0] + corners[2]) * 0.5f;
    return {middle.x, middle.y};
  }

  // Holds the press for 80 ms, so that frames run between press and release and the client sees
  // both. It returns true so that Act can pass the result on as "something was done".
  bool Tap(Vector2 point, PointerButton button) {
    if (_isPhone) {
      Touches::Press(0, point);
      Wait(80ms);
      Touches::Release(0);
    } else {
      Mouse::Move(point);
      Mouse::Press(button);
      Wait(80ms);
      Mouse::Release(button);
    }
    return true;
  }

  // Looks for each button anew after the tap before it, so one call can go through several screens
  // if they follow quickly. FollowUntil asks for its goal before it comes here, which lets a test
  // stop at a result before its button is tapped.
  void ClickThroughResult() {
    for (const char* const name :
         {"AnimatedGameOverUIView/ContinueButton", "AnimatedGameOverUIView/ExitButton", "FinishButton",
          "NewUnitUIView/ContinueButton", "RewardReceiveUIWindow/InvisibleBackgroundButton"})
      if (Find(name)) Tap(MiddleOf(name), PointerButton::Primary);
  }

  // Asks and notes in one: emplace reports true only the first time that this window, task,
  // chapter and number of collected rewards come together. A new task in the same window counts as
  // a new step, and so does a newly collected reward.
  bool IsNewStep() {
    const auto profile = MetaServer::Profile();
    return _steps
        .emplace(TopWindow(), Join(Texts("StandaloneHintElement"), " "),
                 profile->clientInfo.OrEmpty().nextTutorialChapter, profile->collectedOneTimeRewards.size())
        .second;
  }

  // One for each place at which the tutorial waits.
  void TakePicture() {
    const auto where = Join(Stalled(), " ");
    // Without a running tutorial there is nothing to tell the pictures apart, so none is taken.
    // The insertion also provides the number: after the first place the set holds one entry and
    // the picture is called tutorial_1.
    if (where.empty() || !_pictured.insert(where).second) return;
    Wait(700ms);
    Picture("tutorial_" + std::to_string(_pictured.size()));
  }

  std::set<std::string> _pictured;
  std::set<std::tuple<std::string, std::string, int, std::size_t>> _steps;
  // The fixed seed makes DoNonsense choose the same keys and points in the same order in every
  // run, so a failure can be repeated.
  std::mt19937 _chance{1};
};

// Chapters count from zero, so this is also the number of those that are finished: whoever ends
// chapter 1 gets 2. Equal to the chapter count, it means that all of them are over.
int NextChapter() { return MetaServer::Profile()->clientInfo.OrEmpty().nextTutorialChapter; }
bool HasDrawn() {
  // Looks for the checkpoint that the end of the mission leaves in the profile. It thus tells that
  // the draw was noted, not merely that one took place.
  return std::ranges::count(MetaServer::Profile()->clientInfo->passedTutorialCheckpoints, "mission_draws") > 0;
}
bool IsLobbyKnown() { return TutorialController::IsCompleted(simulation::TutorialId::CardTraining, false); }

// Whatever a tutorial has hidden, locked, muted or held is free again.
void ExpectNothingLeft(const std::string& where) {
  // Walks through the element ids by number, from 1 up to the last one named here. An id added
  // behind that one isn't checked until this bound is moved.
  for (int i = 1; i <= static_cast<int>(UIElementId::DrawSubscreen_EventsListBlock); ++i) {
    const auto id = UIElementId{i};
    EXPECT_TRUE(UIService::IsUIElementInteractable(id)) << where << ToString(id);
    // The menu grows while the newcomer learns.
    EXPECT_TRUE(!UIService::IsUIElementHidden(id) || ToString(id).find("MainMenu") != std::string::npos)
        << where << ToString(id);
  }
}

// Starts a chapter by its number, counted from zero, without the way through the menu. The profile
// is set first, so that it agrees with the chapter that is loaded, and the config must have
// arrived before its chapters can be read. A number beyond the list throws in at().
void StartChapter(Journey& journey, int chapter, bool opensTheTroopsMeanwhile = false) {
  MetaServer::ModifyClientInfo([=](auto& info) { info.nextTutorialChapter = chapter; });
  const auto config = GlobalServices::Get<TutorialConfigProvider>()->GetConfig();
  journey.Until([&] { return config.IsDone(); });
  const auto scenario = config.Result()->Chapters.at(static_cast<std::size_t>(chapter));
  const auto load = GlobalServices::Get<ITutorialScenarioLoader>()->LoadScenario(scenario, chapter, false);
  // Opens another screen while the chapter is still loading. The chapter has to get through all
  // the same.
  if (opensTheTroopsMeanwhile) GlobalServices::Get<ILegacyStateSwitcher>()->GoToMetaCards();
  journey.Until([&] { return load.IsDone(); });
}

// From the first chapter to a battle that no tutorial has made.
class Newcomer : public TutorialJourney {
 protected:
  // The whole way in its order: chapters, troops, deck, first fight, first loot, first mission and
  // at last a battle without guidance. The same expectations hold for desktop, phone and the
  // player who keeps closing the game, so a step added here has to work for all three.
  void PlayEverything() {
    const int chapters = TutorialConfigProvider::ChapterCount();
    // The loop ends with the button still untouched, because the goal is asked for before each
    // action. The checks below need the result screen to be open.
    FollowUntil([this] { return static_cast<bool>(Find("AnimatedGameOverUIView/ContinueButton")); });
    Expect("ChapterGains/RatingReward");
    Wait(1s);
    Picture("chapter_result");
    EXPECT_FALSE(Find("PlayerStatisticsButton"));
    FollowUntil([this] { return HasTask("Visit your troops"); });
    ExpectCalmMenu();
    EXPECT_FALSE(Find("DrawButton") || Find("BattlePassButton"));
    FollowUntil([=] { return NextChapter() == chapters; });
    FollowUntil([this] { return HasTask("Put your rockets into the deck") && Find("RatingRoadButton"); });
    Expect("RatingRoadButton", "River Port");
    // On a phone the card is put into the deck by another way than the finger's, so that both ways
    // are played. The count of exactly one below holds for either.
    if (_isPhone) PutRocketsIntoFreePlace();
    FollowUntil([this] { return HasTask("Send riflemen to the flag in the middle"); });
    EXPECT_EQ(std::ranges::count(MetaServer::Profile()->GetCurrentDeckCards(), "usa_rocket_team"), 1);
    Picture("first_fight");
    // While the next tier is awaited, the squads are sent to the flag again and again, also those
    // that arrive later. The habit is taken away before the rockets are spoken of, so that it
    // doesn't disturb that lesson.
    _habit = [] { SendSquadsToFlag(0); };
    FollowUntil([this] { return HasTask("Tier 2 brings your rockets"); });
    _habit = nullptr;
    Picture("first_tier");
    // The battle may be won only after this checkpoint. An earlier victory would end the fight
    // before the lesson about the rockets has been given.
    FollowUntil([] { return TutorialController::Instance()->HasTutorialCheckpoint("rockets_came"); });
    Win();
    ExpectLobby();
    FollowUntil([] { return TutorialController::IsCompleted(simulation::TutorialId::FirstLoot, false); });
    // From here on the mission is started by hand and followed in one go, without restarts at its
    // steps.
    _closesGame = false;
    ExpectCalmMenu();
    Expect("DrawButton");
    Expect("BattlePassButton");  // The first quests wait there.
    Expect("CurrentMissionText", "Train your riflemen");
    Click("ButtonStart");
    FollowUntil(
        [] { return MetaServer::Profile()->inventory.OrEmpty().cards.Get("usa_infantry").OrEmpty().level == 2; });
    Close();
    Expect("MetaCardsUIWindow");
    ChooseBattle();
    // The running game is asked for first, since the mode provider is a service of the battle. The
    // second question makes sure that it isn't one of the tutorial's own battles.
    Until([] { return views::RunningGame() && !BattleServices::Get<battle::IBattleModeProvider>()->IsSoftTutorial; },
          "an ordinary battle");
    Expect("Tier1");
    LeaveBattle();
  }

 private:
  // Not by the card's own button, at which the finger points.
  void PutRocketsIntoFreePlace() {
    // Guidance leads as far as the card, and then the test leaves it. The task has to disappear
    // although its own button was not used.
    FollowUntil([this] { return static_cast<bool>(Find("Cards/usa_rocket_team/AtRest")); });
    Click("Cards/usa_rocket_team/AtRest");
    Click("VacantTarget/Here");
    Until([this] { return !HasTask("Put your rockets into the deck"); }, "the deck to be known");
  }

  void ExpectCalmMenu() {
    for (const char* const later : {"ShopButton", "NewbieMarathonButton", "LeaderboardStatus", "Offer1"})
      EXPECT_FALSE(Find(later)) << later;
  }
};

TEST_F(Newcomer, IsLedThroughEverythingOnADesktop) {
  Begin();
  PlayEverything();
}

TEST_F(Newcomer, IsLedThroughEverythingOnAPhone) {
  Begin(true);
  PlayEverything();
}

// The loop closes the game once at each new step outside of battles, and the tutorial has to find
// its place again from what has been saved.
TEST_F(Newcomer, IsLedThroughEverythingThoughHeClosesTheGameAtEachStep) {
  _closesGame = true;
  Begin();
  PlayEverything();
}

// Whoever wins sees its tiles sooner.
TEST_F(TutorialJourney, TheMenuGrowsForWhoeverLosesHisFirstBattles) {
  Start({.checksScreens = false, .endsInMenu = false});
  MetaServer::ModifyClientInfo([](auto& info) { info.nextTutorialChapter = TutorialConfigProvider::ChapterCount(); });
  // Sets the account as it would be after so many defeats and begins the client anew. Were there
  // three chapters, lose(1) would give 4 started battles and lose(9) would give 12, each time with
  // a single victory.
  const auto lose = [this](int battles) {
    StandIn().EditProfile(MetaServer::Profile()->Id(), [=](auto& profile) {
      profile.rating[protomodel::cards::Nation::USA] = profile.ratingTotalMax = 30;  // as the chapters have left it
      profile.gameInfo->battlesWon = 1;
      profile.gameInfo->battlesStarted = TutorialConfigProvider::ChapterCount() + battles;
    });
    Restart();
    ExpectMenu();
  };
  lose(1);
  Expect("BattlePassButton");  // The battle's result has shown its quests.
  for (const char* const later : {"ShopButton", "NewbieMarathonButton", "RearSupportBanner"})
    EXPECT_FALSE(Find(later)) << later;
  lose(9);
  for (const char* const tile : {"ShopButton", "NewbieMarathonButton", "RearSupportBanner"}) Expect(tile);
}

TEST_F(TutorialJourney, WhoHasLostTheFirstFightMeetsAnEasierBotInIt) {
  const auto opponent = [] {
    // Reads the bot from the configuration of the running battle and not from a screen, so a
    // battle must be open.
    return battle::EngineDB::Get(Frame().Setup<simulation::RuntimeConfig>().botPrototypeRef).Path();
  };
  Start({.checksScreens = false, .endsInMenu = false});
  // One victory is noted as if the chapters had been played. Tests that go into this fight without
  // it have to allow the error about battlesWon.
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](auto& profile) { profile.gameInfo->battlesWon = 1; });
  Restart();
  // The order of the names is the expectation: the first fight has the Novice, and the Recruit
  // comes only because the round before has ended in a defeat.
  for (const char* const bot : {"Battle/Bot/Novice", "Battle/Bot/Recruit"}) {
    BeginFirstFight();
    Until([] { return views::RunningGame() != nullptr; }, "the first fight");
    EXPECT_EQ(opponent(), bot);
    Lose();
    ExpectLobby();
  }
}

// Pupils who do something else first. None of them has the cards, the general or the nation that the chapters speak of.
class Pupil : public TutorialJourney, public ::testing::WithParamInterface<bool> {
 protected:
  // Plays chapters 0 to 2, each in a client of its own and with the German nation, which is chosen
  // before the chapter begins. The chapter itself has to provide what it talks about. It is over
  // when the profile names the next one and the window with the battles is back.
  void EndEachChapter(const std::function<void()>& habit) {
    _isPhone = GetParam();
    _habit = habit;
    for (int chapter = 0; chapter < 3; ++chapter) {
      Start({.isPhone = _isPhone, .checksScreens = false});
      ChooseNation(protomodel::cards::Nation::Germany);
      StartChapter(*this, chapter);
      FollowUntil([&] { return NextChapter() == chapter + 1 && Find("BattlesManagerUIWindow"); });
    }
  }

  // Whatever he was told, he goes to the flag or behind it, and builds where he can.
  static void GoAhead(int metresBehindFlag) {
    // A habit also runs while a battle is still loading or already over. Without this question the
    // lines below would read a frame that doesn't exist.
    if (!views::RunningGame()) return;
    SendSquadsToFlag(metresBehindFlag);
    simulation::ConstructBuildingByIdCommand tower;
    tower.buildingIdHashcode = IdHash("usa_watchtower");
    // Keeps the last site on which nothing stands. If all are taken the reference stays empty and
    // no command is sent.
    for (auto [entity, site] : Frame().Filter<simulation::ConstructionPoint>())
      if (!site.construction) tower.constructionSiteRef = entity;
    if (tower.constructionSiteRef) Game().SendCommand(tower);
  }
};

TEST_P(Pupil, ClicksAnywhereBetween) {
  EndEachChapter([this] { DoNonsense(); });
}

TEST_P(Pupil, LooksElsewhereAndForgetsHisSquad) {
  EndEachChapter([this] {
    for (int i = 0; i < 3; ++i) Look({1, -1});
    // There is no input controller outside a battle, and the habit may be called there too.
    if (const auto input = input::InputController::Find()) input->ExecuteCommand(input::DeselectAllInputCommand());
  });
}

// If the squad could be sent away or let go here, nobody would be left to retreat, the task would
// stay, and the last FollowUntil would run out of rounds.
TEST_P(Pupil, CannotDismissTheSquadThatHeIsToOrder) {
  _isPhone = GetParam();
  Start({.isPhone = _isPhone, .checksScreens = false});
  StartChapter(*this, 1);
  FollowUntil([this] { return HasTask("Order the retreat"); });
  Wait(3s);  // A squad is selected for him.
  ForgetSquads();
  FollowUntil([this] { return NextChapter() == 2 && Find("BattlesManagerUIWindow"); });
}

TEST_P(Pupil, CannotUseTheSkillsThatTheLessonLocks) {
  _isPhone = GetParam();
  Start({.isPhone = _isPhone, .checksScreens = false});
  StartChapter(*this, 2);
  FollowUntil([this] { return HasTask("Call for reinforcements"); });
  Wait(1s);
  // The keys come before the buttons, so a cooldown that a key has started would be seen by the
  // checks that follow.
  if (!_isPhone)
    for (const auto key : {Key::Q, Key::F}) Press(key);
  EXPECT_FALSE(CanUseSkill("Skills/Skill1"));
  EXPECT_FALSE(CanUseSkill("Skills/Skill3"));
  LeaveBattle();
}

// He goes for the flag before anybody asks, and away again.
TEST_P(Pupil, IsEarlyAndLeavesTooSoon) {
  // The counter lives in the lambda and goes on through all three chapters. Its first call sends
  // the squads to the flag, the second 30 metres behind it, the third to the flag again.
  EndEachChapter([count = 0]() mutable { GoAhead(++count % 2 == 1 ? 0 : 30); });
}

// Bool gives false and true, so each test of Pupil runs once on a desktop and once on a phone.
INSTANTIATE_TEST_SUITE_P(OnDesktopAndPhone, Pupil, ::testing::Bool());

// Changes the setting in the middle of a task, which has to take the new wording without waiting
// for the next step. The last task can then be done because Act taps twice wherever the text asks
// for it.
TEST_F(TutorialJourney, WhoChangesHowHeGivesOrdersIsToldSoAtOnce) {
  _isPhone = true;
  Start({.player = "", .isPhone = true, .checksScreens = false, .endsInMenu = false});
  FollowUntil([this] { return HasTask("Tap the marked ground to move there"); });
  Click("Exit");
  Click("TapModeButton");
  Click("ExitWindow/Back");
  Until([this] { return HasTask("Tap the marked ground twice to move there"); }, "the new task");
  FollowUntil([this] { return HasTask("Tap inside the ring twice and stay until it's yours"); });
  LeaveBattle();
}

// A drill for the nodes that no chapter needs.
TEST_F(TutorialJourney, EveryOtherNodeWorksInABattle) {
  Start({.checksScreens = false});
  StartChapter(*this, 2, true);
  FollowUntil([this] { return HasTask("Click the riflemen to select them"); });
  // The first flow runs through the nodes in a row, the second brings the raiders, and the third
  // wakes when the first sends the next step. The node "both" waits for input 0 from the split and
  // input 1 from the third flow, and only then is the checkpoint saved. A condition with the wrong
  // answer runs into a Delay of 1000, so the wait for the checkpoint fails. What is hidden,
  // blocked or locked is released again later in the flow.
  const std::string text = R"json({"flows": [["Start", {"SpawnUnit": "guards"},
    {"DebugLogFast": {"Message": "Supply: {0}", "0": {"GetResourcesNode": "Supply"}}},
    {"If": [{"HasGameTriggerHappened": {"Trigger": {"SquadInZoneTrigger": {"Radius": 1000, "Tag": "guards"}}}},
      [], [{"Delay": 1000}]]},
    {"SetWhoCanDamage": {"_target": "guards", "_whoCanDamage": "raiders"}},
    {"SetBuildingInvulnerabilityHpThreshold": {"BuildingData": {"ConstructionType": "Headquarters"}, "Threshold": 0.5}},
    {"SpawnDetectionPropsNode": "guards"}, {"DestroyDetectionPropsNode": "guards"},
    {"EnableInputByBoundsOnlyNode": "/Zones/Start"}, "DisableInputByBoundsOnlyNode",
    {"LockCameraNode": "/Zones/Start"}, {"ZoomCameraNode": {"ZoomPc": 0.3, "Sec": 0.2}}, "UnlockCameraNode",
    {"ShowBubble": {"HintTextTerm": "Tutorial/SELECT", "SquadTag": "guards", "ForceShowOldBubble": true}}, {"Delay": 0.4},
    {"HideBubble": true},
    {"ShowSelectionArea": {"AreaData": {"SelectionType": "Box", "Element": "BattleHud_Minimap", "Size": [300, 300]}}},
    "HideSelectionArea", "HideRing", {"WarmupUI": true},
    {"SetTutorialWindowSortingOrder": {"SortingOrder": {"GetBattleHudSortingOrder": {}}}},
    {"SetTutorialWindowSortingOrder": 9000},
    {"ShowResourcesDropCounter": [1, 3]}, {"ChangeResourcesDropCounter": 2}, "HideResourcesDropCounter",
    {"SetCustomDropTimeNode": 30},
    {"ShowUserNotificationNode": {"HintTextTerm": "Tutorial/SELECT"}}, "HideUserNotificationNode",
    {"BlockUIElements": {"Elements": ["BattleHud_Minimap"]}}, {"UnblockUIElements": {"Elements": ["BattleHud_Minimap"]}},
    {"HideUIElementNode": "BattleHud_Minimap"}, {"ShowUIElementNode": "BattleHud_Minimap"},
    {"BlockAllBuildingButtonsExceptOne": 0}, "UnblockBuildingButtons",
    {"BlockAllTroopsButtonsExceptOne": "Battle/Units/usa_infantry/Data"}, "UnblockAllTroopsButtons",
    "ResetBlockedStandaloneKeysNode", {"SetTutorialUIStep": "drill"}, "HideAllUITutorialStepsElements",
    {"If": [{"IsNewTutorialEnabled": {}}, [{"If": [{"HasCardInDeck": "usa_infantry"}, [{"DisbandSquad": "guards"}]]}]]},
    {"If": [{"IsShopGroupSelected": 1}, [{"Delay": 1000}]]},
    {"SplitOutputNode": {"options": [[{"GoTo": "both.0"}], ["SendNextTutorialStep", {"WhenAny": {}}]]}},
    {"WhenAll": {}, "id": "both"}, {"SaveCheckpoint": ["drill", "SavedDuringTutorial"]}],
    ["Start", {"SpawnUnit": "raiders"}], ["NextTutorialStepEvent", {"GoTo": "both.1"}]]})json";
  const auto asset = New<graph::GraphAsset>(
      "Drill", std::make_unique<const nlohmann::ordered_json>(nlohmann::ordered_json::parse(text)));
  const auto drill = New<graph::Graph>(asset, Scenes::Active()->GetTransform());
  drill->Start();
  FrameLoop::RunFrame(200ms);  // Both squads come in it.
  Until([] { return TutorialController::Instance()->HasTutorialCheckpoint("drill"); }, "the end of the drill");
  // The test has started this graph itself and therefore ends it itself, before the battle goes
  // away.
  drill->End();
  LeaveBattle();
  ExpectNothingLeft("drill: ");
}

// It may still look for the control that it was to point at.
TEST_F(TutorialJourney, GuidanceEndsWithItsWait) {
  Start();
  // Three fingers follow one another. The second must replace the first, which its angle of 160
  // shows. The third wants a control of the cards' screen while the menu is open, so it is still
  // looking when the trigger ends the wait, and its search has to end too.
  const std::string text = R"json({"flows": [["Start",
    {"ShowFingerWithoutConfig": {"ElementId": "MainMenu_ShopBtn"}},
    {"ShowFingerWithoutConfig": {"ElementId": "MainMenu_ShopBtn", "Angle": 160}},
    {"WaitGameTriggerNode": {"Trigger": {"DrawRewardCollectedTrigger": {}}, "Meanwhile": [
      {"ShowFingerWithoutConfig": {"ElementId": "MetaCard_TrainCardBtn", "Finger": "Single"}}]}},
    "HideFinger", {"SaveCheckpoint": ["waited", "SavedDuringTutorial"]}]]})json";
  const auto asset = New<graph::GraphAsset>(
      "Drill", std::make_unique<const nlohmann::ordered_json>(nlohmann::ordered_json::parse(text)));
  const auto drill = New<graph::Graph>(asset, Scenes::Active()->GetTransform());
  drill->Start();
  Wait(1s);
  EXPECT_NEAR(Find("Window/Finger")->GetTransform()->LocalAngles().z, 160, 1);
  GameTriggersManager::Fire(DrawRewardCollected());
  Until([] { return TutorialController::Instance()->HasTutorialCheckpoint("waited"); }, "the end of the wait");
  Wait(100ms);
  // Nothing may be left waiting, neither the trigger nor the finger that has not found its
  // control.
  EXPECT_EQ(drill->Waiting(), std::vector<std::string>());
  drill->End();

  const auto faulty = New<graph::GraphAsset>(
      "Faulty", std::make_unique<const nlohmann::ordered_json>(
                    nlohmann::ordered_json::parse(R"({"flows": [[{"GameTriggerEvent": {}}, "HideFinger"]]})")));
  // A trigger event that names no trigger has to be refused at the start, rather than wait for
  // something that can't come.
  EXPECT_THROW(New<graph::Graph>(faulty, Scenes::Active()->GetTransform())->Start(), ArgumentException);
}

TEST_F(TutorialJourney, ALostOrLeftBattleLeavesNothingBehind) {
  Begin();
  enum class End { Surrender, Leave };
  // The tasks stand in the order in which the tutorial gives them, and the battles end in turn by
  // leaving and by surrender. After each restart the player is led from the beginning, so a later
  // task also shows that the interruption before it did no harm.
  constexpr std::pair<const char*, End> kEnds[] = {
      {"Click the riflemen to select them", End::Leave},
      {"Right-click the marked ground to move there", End::Surrender},
      {"Right-click inside the ring and stay until it's yours", End::Leave},
      {"Right-click the enemies to attack them", End::Surrender}};
  for (const auto& [task, end] : kEnds) {
    FollowUntil([&, wanted = std::string(task)] { return HasTask(wanted); });
    if (end == End::Surrender) {
      Lose();
      Click("ContinueButton");
      Expect("BattlesManagerUIWindow");
    }
    if (end == End::Leave) LeaveBattle();
    ExpectNothingLeft(task);
    Restart();
  }
  // The last restart has led into the tutorial's battle again, which is left here so that the
  // player can get to know the lobby.
  LeaveBattle();
  FollowUntil(&IsLobbyKnown);
  AllowError("battlesWon should be greater than 0");
  BeginFirstFight();
  Expect("Tier1");
  Expect("Skills");
  Expect("Troops");
  // Frames that go on counting show that no tutorial still holds the simulation.
  const auto before = Frame().Number();
  Wait(1s);
  EXPECT_GT(Frame().Number(), before);
  Win();
  ExpectLobby();
}

// The client unloads it where it has to begin anew, for example.
TEST_F(TutorialJourney, ALessonGoesNoFurtherThanItsBattle) {
  Start({.checksScreens = false});
  StartChapter(*this, 1);
  FollowUntil([this] { return static_cast<bool>(Find("GestureZoomInOutStandalone")); });
  LeaveBattle();
}

// A newcomer whose client ends at many a step, now as the player wishes and now without a word. What outlasts it lies
// in one folder for all runs.
class InterruptedNewcomer : public TutorialJourney {
 protected:
  // Opens the same folder each time, so a new process finds the player as the one before has left
  // him.
  void BeginAgain() { Start({.player = "", .checksScreens = false, .endsInMenu = false, .data = _folder.Path()}); }

  // Runs in the child process of EXPECT_EXIT. Both ways end with the same signal, so one
  // expectation fits both, and they differ in whether the client was shut down before. If the task
  // isn't reached the method returns, no signal comes, and the expectation in the parent fails.
  void PlayUntil(const std::string& task, bool endsOrderly) {
    BeginAgain();
    FollowUntil([&] { return HasTask(task); });
    if (HasFailure()) return;
    if (endsOrderly) Journey::TearDown();  // NOLINT: as the program does, in the middle of a battle
    kill(getpid(), SIGKILL);
  }

  std::filesystem::path Data() const { return _folder.Path(); }
  // GoogleTest's thread-safe death tests run the body from its start again in each child.
  // Preparations stand behind this question, so that they don't undo what earlier processes have
  // reached.
  bool IsNew() const { return !exists(Data() / "client"); }

 private:
  FolderOfKilledClient _folder;
};

TEST_F(InterruptedNewcomer, PlaysTheChapterAgainAndFindsNothingHiddenOrLocked) {
  constexpr const char* kTasks[] = {"Right-click the marked ground to move there",
                                    "Right-click the enemies to attack them",
                                    "Collect your reward",
                                    "Visit your troops",
                                    "Right-click the trench to take cover",
                                    "Order the retreat",
                                    "Call for reinforcements"};
  // It is turned over before each use, so the first, third, fifth and seventh interruptions are
  // orderly and the others are sudden. Every child goes on from the state of the previous one,
  // which is why the tasks must keep the order of the chapters.
  bool endsOrderly = false;
  for (const std::string task : kTasks) {
    endsOrderly = !endsOrderly;
    EXPECT_EXIT(PlayUntil(task, endsOrderly), ::testing::KilledBySignal(SIGKILL), "") << task;
  }
  BeginAgain();
  // The last interruption was within chapter 2, which therefore still has to be played, while the
  // chapters before it remain finished.
  EXPECT_EQ(NextChapter(), 2);
  FollowUntil([] { return NextChapter() == 3; });
  Click("ContinueButton");
  Expect("BattlesManagerUIWindow");
  ExpectNothingLeft("in the end: ");
}

// He has closed the game in the last chapter's result, with its reward at hand, and does so again in the first fight.
TEST_F(InterruptedNewcomer, IsLedToHisRocketsAndOnceMoreToTheFirstFight) {
  // Prepares the account once: all three chapters are played, but the rewards of the first two
  // alone are collected, so that the third is still at hand. The client is then shut down, and the
  // processes below find this state in the folder.
  if (IsNew()) {
    Start({.endsInMenu = false, .data = Data()});
    MetaServer::ModifyClientInfo([](auto& info) {
      info.nextTutorialChapter = 3;
      info.passedTutorialCheckpoints.clear();
      for (const auto lesson : {simulation::TutorialId::GoToBattle, simulation::TutorialId::FirstLoot})
        std::erase(info.completedTutorials, static_cast<int>(lesson));
    });
    StandIn().EditProfile(MetaServer::Profile()->Id(), [](auto& profile) {
      profile.collectedOneTimeRewards = {"chapter_1", "chapter_2"};
      profile.gameInfo->battlesWon = 1;
    });
    Journey::TearDown();  // NOLINT: the player goes on in other processes
  }
  const std::string task = "Send riflemen to the flag in the middle";
  for (const bool endsOrderly : {true, false})
    EXPECT_EXIT(PlayUntil(task, endsOrderly), ::testing::KilledBySignal(SIGKILL), "");
  BeginAgain();
  FollowUntil([&] { return HasTask(task); });
  // Several processes have gone through the lesson about the deck, and the rockets still may not
  // be in it twice.
  EXPECT_EQ(std::ranges::count(MetaServer::Profile()->GetCurrentDeckCards(), "usa_rocket_team"), 1);
  LeaveBattle();
}

constexpr const char* kWithoutChapters = R"({"featureFlags": {
  "new_tutorial_enabled": {"isEnabled": false}, "new_meta_tutorial_enabled": {"isEnabled": false}}})";

// The older tutorial, which leads through the first battles and the lobby step by step.
TEST_F(TutorialJourney, WithoutChaptersStepsLeadThroughTheFirstBattles) {
  using enum simulation::TutorialId;
  Begin(false, kWithoutChapters);
  // In the steps "capture" and "advance" the player keeps trying to get rid of his squads. The
  // steps have to be finished all the same.
  _habit = [this] {
    const auto where = Stalled();
    if (std::ranges::count(where, "capture") + std::ranges::count(where, "advance") > 0) ForgetSquads();
  };
  const auto isOver = [this] { return static_cast<bool>(Find("AnimatedGameOverUIView")); };
  Expect("TutorialWindow/Box");
  // F10 opens the menu in both rounds, and the loop changes only what closes it: F10 itself in the
  // first and Escape in the second. Each time the sergeant's box lies beneath it.
  for (const auto closing : {Key::F10, Key::Escape}) {
    Press(Key::F10);
    Hover("BattleMenuUIWindow/SurrenderButton");
    Picture("menu_over_sergeant");
    Press(closing);
    ExpectGone("BattleMenuUIWindow");
    Wait(300ms);
  }
  FollowUntil([] { return TutorialController::IsCompleted(CardTraining, false); });
  EXPECT_TRUE(TutorialController::IsCompleted(FirstBattle, false));
  // The player wanders off to the troops and back before he follows the finger, which has to lead
  // him to the battles nevertheless.
  Click("Header/Back");
  Click("TroopsButton");
  Click("Header/Back");
  FollowUntil([this] { return TopWindow() == "BattlesManagerUIWindow"; });  // A finger leads there.
  Click("Header/Back");
  ExpectMenu();
  // The battles have to come in this order, since each one is offered after the one before is
  // completed. The nation changes at the third and stays so for the rest.
  for (const auto battle : {FTUE2, ThirdBattle, FourthBattle, FifthBattle}) {
    // He fights on with troops that the sergeant doesn't speak of.
    if (battle == ThirdBattle) ChooseNation(protomodel::cards::Nation::Germany);
    ChooseBattle();
    FollowUntil(isOver);
    ExpectLobby();
    EXPECT_TRUE(TutorialController::IsCompleted(battle, false)) << ToString(battle);
  }
  Expect("BattleButton");
}

// As any other battle, also where there is no menu to come back to. The newcomer is led to it once more from there.
TEST_F(TutorialJourney, ABattleThatTheBackendDoesNotBeginIsGivenUp) {
  const auto waitInVain = [this](std::initializer_list<const char*> way, const std::string& last) {
    for (const auto* const error : {"BeginMatch", "begin match failed", "hasn't begun the tutorial battle"})
      AllowError(error);
    StandIn().SetTrouble(Backend::Trouble::Silent, RpcMethod::BeginMatch);
    for (const auto* const button : way) Click(button);
    ClickText(last);
    // The 70 s have to begin when the request is on its way. Counted from the click, part of them
    // could pass before the client waits for an answer.
    Until([this] { return StandIn().HasMetTrouble(); }, "the battle to be asked for");
    // Has to be longer than the client's own patience, as the checks below expect that it has
    // given the battle up.
    Wait(70s);
    StandIn().SetTrouble(Backend::Trouble::None);
    EXPECT_FALSE(IsBattleOpen());
  };
  Start();
  MetaServer::ModifyClientInfo([](auto& info) { info.nextTutorialChapter = 0; });
  Click("BattleButton");
  ClickText("First orders");
  waitInVain({}, "Play");
  Click("UIWidgetPopupSomethingWentWrong/AcceptButton");
  ExpectMenu();
  // The order of the two configs counts, because the client of the last round plays on after the
  // loop, where the first task of a chapter is awaited.
  for (const std::string config : {kWithoutChapters, ""}) {
    SCOPED_TRACE(config);
    Start(
        {.player = "", .config = config, .answersFirstQuestions = false, .checksScreens = false, .endsInMenu = false});
    waitInVain({"AcceptTermsButton", "NewUserButton"}, "To the battle");
    Expect("BattleButton");
  }
  FollowUntil([this] { return HasTask("Click the riflemen to select them"); });
}

// The backend has counted it as lost, or hasn't begun it.
TEST_F(TutorialJourney, TheFirstBattleCanBeFoughtAgainFromTheMenu) {
  using enum simulation::TutorialId;
  Start({.config = kWithoutChapters, .endsInMenu = false});
  MetaServer::ModifyClientInfo([](auto& info) {
    // Leaves the first battle as the open lesson and marks those of the lobby as done, so that the
    // way through the menu leads into it.
    info.completedTutorials.clear();
    for (const auto id : {BuyCards, CardTraining}) info.completedTutorials.push_back(static_cast<int>(id));
  });
  ChooseBattle();
  Expect("TutorialWindow/Box");
  Win();
  ExpectLobby();
  EXPECT_TRUE(TutorialController::IsCompleted(FirstBattle, false));
}

// As where a failure or a lost line has led back to the menu.
TEST_F(TutorialJourney, AStepGoesNoFurtherThanItsBattle) {
  using enum simulation::TutorialId;
  Start({.config = kWithoutChapters, .checksScreens = false, .endsInMenu = false});
  MetaServer::ModifyClientInfo([](auto& info) {
    info.completedTutorials.clear();
    for (const auto id : {FirstBattle, BuyCards, CardTraining}) info.completedTutorials.push_back(static_cast<int>(id));
  });
  BeginFirstFight();
  Expect("TutorialWindow/Box");
  Expect("Tier1");
  LeaveBattle();
  // Neither a graph nor a step of the older tutorial may remain, for both appear in this list.
  EXPECT_EQ(Stalled(), std::vector<std::string>());
  ExpectNothingLeft("step: ");
}

TEST_F(TutorialJourney, TheCloseKeyWorksWhileAFingerPointsAtTheNextBattle) {
  using enum simulation::TutorialId;
  Start({.config = kWithoutChapters});
  MetaServer::ModifyClientInfo([](auto& info) {
    info.completedTutorials.clear();
    for (const auto id : {FirstBattle, FTUE2, BuyCards, CardTraining})
      info.completedTutorials.push_back(static_cast<int>(id));
  });
  // The lessons were changed in the profile while the menu was open. Beginning anew lets the
  // tutorial choose its step by them.
  Restart();
  Expect("TutorialWidget/Finger");
  Click("TroopsButton");
  ExpectGone("BattleButton");
  Close();
  ExpectMenu();
  Expect("TutorialWidget/Finger");
  Click("BattleButton");
  ExpectGone("TutorialWidget/Finger");
}

TEST_F(TutorialJourney, AFingerIsBoundToItsControlAsTheStepSays) {
  struct Case {
    const char* name;
    bool isPart, follows;
    int order;
    // What is expected after the control has moved 200 to the left and grown by half: way is how
    // far the finger went along, and size is its own scale. A finger that follows moves by 200 and
    // keeps its size, while one that is a part of the control also grows to 1.5.
    float way, size;
  };
  constexpr Case kCases[] = {{"stays", false, false, -1, 0, 1},
                             {"follows", false, true, -1, 200, 1},
                             {"is a part", true, false, -1, 200, 1.5f},
                             {"lies above the menu", false, false, 100'000, 0, 1}};
  Start();
  const auto load = Assets::Load<TutorialUIData>("Tutorial/Steps/BattleOnScreen");
  Until([&] { return load.IsDone(); });
  const auto data = load.Result();
  const auto control = UIService::TryGetUIObject(UIElementId::MainMenu_BattleBtn)->GetTransform();
  const auto place = control->Position();
  const auto scale = control->LocalScale();
  // The finger is set and its window shown anew for every case, since the cases change the same
  // data.
  const auto point = [&] {
    tutorial::TutorialUIWindow::Widget()->SetFinger(data);
    UIServiceCritical::Show<tutorial::TutorialUIWindow>(false).Forget();
    Wait(200ms);
    return Find("TutorialWidget/Finger")->GetTransform();
  };
  for (const auto& one : kCases) {
    SCOPED_TRACE(one.name);
    data->fingerParentedTo = one.isPart;
    data->follow = one.follows;
    data->overrideFingerOrderSorting = one.order;
    const auto finger = point();
    const auto first = finger->Position();
    control->SetPosition(place - Vector3{200, 0, 0});
    control->SetLocalScale(scale * 1.5f);
    Wait(100ms);
    EXPECT_NEAR(first.x - finger->Position().x, one.way, 1);
    EXPECT_NEAR(finger->LocalScale().x, one.size, 0.01f);
    // Puts the control back, as the next case measures its finger from the original place.
    control->SetPosition(place);
    control->SetLocalScale(scale);
  }
  data->overrideFingerOrderSorting = 0;
  // Where the menu covers the finger, it is expected beyond the upper edge of the screen.
  // FingerPoint passes over such a place for the same reason.
  EXPECT_GT(point()->Position().y, Screen::Size().y) << "the menu lies above it";
  UIServiceCritical::Hide<tutorial::TutorialUIWindow>(false).Forget();
}

TEST_F(TutorialJourney, AStepMayWantSeveralClicks) {
  Start();
  const auto owner = GameObject::Create("Step");
  // The references point at local records of this test, so the step has to be over before the test
  // returns.
  const auto part = [&](auto& record) { return Ref(&record, owner->GetInstanceId()); };
  constexpr UIElementId kButtons[] = {UIElementId::MainMenu_ShopBtn, UIElementId::MainMenu_BattleBtn};
  NeedAsset clicks[2];
  for (int i = 0; i < 2; ++i) clicks[i].Settings.elementId = static_cast<int>(kButtons[i]);
  TutorialStepsContainer container;
  // The outer list holds alternatives, and the inner one what must come together. With a single
  // alternative of two clicks, neither click is enough alone.
  container.completeStepNeedsOr = {{.needsAnd = {part(clicks[0]), part(clicks[1])}}};
  TutorialUIData guidance{.enableInvisibleBackground = true};
  TutorialStepData passedOver{.skip = true};
  TutorialStepData step{.uiData = part(guidance), .defaultNextStep = part(passedOver)};
  step.stepsDataContainer = part(container);
  TutorialStartData tutorial;
  tutorial.stepData = part(step);

  const auto controller = TutorialController::Instance();
  controller->ActivateTutorial(part(tutorial), true);
  // The step must still be there before the first click and again before the second. After both it
  // is gone, and the following step is marked to be skipped, so none takes its place.
  for (const auto button : kButtons) {
    EXPECT_TRUE(controller->CurrentTutorialStep);
    ReportButtonClick(button);
  }
  EXPECT_FALSE(controller->CurrentTutorialStep);
  // The step had laid an invisible background over the screen. A button that can be clicked shows
  // that it went away with the step.
  Click("SettingsButton");
}

TEST_F(TutorialJourney, NoPopupInterruptsTheFirstTour) {
  Start({.hasPopups = true, .checksScreens = false, .endsInMenu = false});
  MetaServer::ModifyClientInfo([](auto& info) { info.completedTutorials.clear(); });
  Restart();
  FollowUntil([this] { return HasTask("Visit your troops"); });
  // The gift arrives in the middle of the lesson, when a popup for it would cover what the finger
  // points at. The loop knows no button of such a popup and would come to a standstill.
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](protomodel::player::Profile& profile) {
    auto& gift = profile.mailbox.Set().new_["gift"].Set();
    gift.id = "gift";
    gift.type = protomodel::player::mail::ParcelType::AdminMessage;
    gift.title = gift.message = "From the staff";
    gift.items = "Coins#70";
  });
  FollowUntil(&IsLobbyKnown);
}

TEST_F(TutorialJourney, ATaskOfTheMenuDoesNotLieOverOtherScreens) {
  Start({.checksScreens = false, .endsInMenu = false});
  MetaServer::ModifyClientInfo([](auto& info) { info.completedTutorials.clear(); });
  Restart();
  FollowUntil([this] { return HasTask("Visit your troops"); });
  Click("SettingsButton");
  ClickText("Account");
  ClickText("Enter a code");
  ClickText("Cancel");
  ExpectGone("CodeLinkInputView");
  // Closing the input leads back to the settings and not to the menu. The task must not take that
  // for its own screen and return.
  Wait(1s);
  EXPECT_FALSE(HasTask("Visit your troops"));
}

TEST_F(TutorialJourney, ALessonOfTheMenuLivesThroughABattle) {
  Start({.checksScreens = false, .endsInMenu = false});
  AllowError("battlesWon should be greater than 0");
  MetaServer::ModifyClientInfo([](auto& info) { info.completedTutorials.clear(); });
  Restart();
  FollowUntil([this] { return HasTask("Visit your troops"); });
  // Keeps the running graphs themselves. The comparison after the battle thus asks for the same
  // lessons and not for newly started ones with the same tasks.
  const auto lessons = graph::Graph::Running();
  ChooseBattle();
  Expect("Tier1");
  Wait(1s);
  EXPECT_FALSE(HasTask("Visit your troops"));
  LeaveBattle();
  FollowUntil([this] { return HasTask("Visit your troops"); });
  EXPECT_EQ(graph::Graph::Running(), lessons);
  const auto completed = [] { return MetaServer::Profile()->clientInfo->completedTutorials.size(); };
  const auto before = completed();
  // The event comes twice before any frame runs. The lesson may still be entered once only, so the
  // list has to be longer by exactly one.
  for (int flow = 0; flow < 2; ++flow) graph::GraphEvents::Raise("MetaTutorialFinishedEvent");  // in one frame
  EXPECT_EQ(completed(), before + 1);
  EXPECT_TRUE(GlobalServices::Get<INewTutorialFacade>()->IsMetaTutorialInProgress()) << "A popup would come between.";
}

TEST_F(TutorialJourney, AChapterWithoutARewardLeadsOnToo) {
  Begin(false, R"({"oneTimeRewards": {"chapter_1": {}}})");
  FollowUntil([this] { return HasTask("Click the riflemen to select them"); });
  // After this victory there is nothing to collect, and the way to the lobby must not wait for it.
  Win();
  FollowUntil(&IsLobbyKnown);
}

// He isn't led through it again.
TEST_F(TutorialJourney, ALessonEndsWhenAnotherDeviceHasCompletedIt) {
  Start({.checksScreens = false});
  MetaServer::ModifyClientInfo([](auto& info) { info.completedTutorials.clear(); });
  Restart();
  FollowUntil([this] { return HasTask("Visit your troops"); });
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](auto& profile) {
    for (const auto id :
         {simulation::TutorialId::CardTraining, simulation::TutorialId::GoToBattle, simulation::TutorialId::FirstLoot})
      profile.clientInfo->completedTutorials.push_back(static_cast<int>(id));
  });
  // The lessons were completed behind the client's back. It has to take them over from the backend
  // and end its own, though it isn't restarted itself.
  RestartBackend();
  Until([this] { return !HasTask("Visit your troops") && !Find("Window/Finger"); }, "the end of the lesson");
}

TEST_F(TutorialJourney, AMissionFollowsTheTutorialsUntilItIsDone) {
  Start();
  MetaServer::ModifyClientInfo([](auto& info) { info.passedTutorialCheckpoints.clear(); });
  Restart();
  Expect("CurrentMissionText", "Make your first draws");
  Picture("mission");
  Click("SettingsButton");
  ExpectGone("CurrentMissionText");
  Close();
  ExpectMenu();
  Click("ButtonStart");
  Expect("Buttons/Continue");
  Wait(3s);
  Expect("Buttons/Continue");  // until he has read it
  ExpectGone("CurrentMissionText");
  Picture("mission_panel");
  FollowUntil([this] { return static_cast<bool>(Find("DrawPage")); });
  Wait(1s);
  EXPECT_FALSE(HasDrawn()) << "a look is no draw";
  // The trigger stands for a real draw. The mission listens for this event, so no screen of the
  // draws has to be played through.
  GameTriggersManager::Fire(DrawRewardCollected());
  Until(&HasDrawn, "the end of the mission");
  // Shows that the end of the mission was saved and isn't merely remembered by the running client.
  Restart();
  Expect(kMenu);
  Wait(1s);
  EXPECT_FALSE(Find("CurrentMissionText"));
}

TEST_F(TutorialJourney, ADrawCountsForItsMissionWhateverIsTaughtMeanwhile) {
  using enum simulation::TutorialId;
  for (const auto lesson : {CollectBootCampReward, BuyCards, CardTraining, GoToBattle, FirstLoot}) {
    SCOPED_TRACE(ToString(lesson));
    Start({.checksScreens = false, .endsInMenu = false});
    MetaServer::ModifyClientInfo([=](auto& info) {
      info.passedTutorialCheckpoints.clear();
      std::erase(info.completedTutorials, static_cast<int>(lesson));
    });
    Restart();
    if (lesson == FirstLoot) Expect("DialogueWindow", "Draws bring new units and make the ones you have stronger.");
    // The draw has to come while a lesson runs. Fired earlier, it would be counted with nothing in
    // its way, and the test would prove nothing.
    Until([] { return !graph::Graph::Running().empty(); }, "the lesson");
    GameTriggersManager::Fire(DrawRewardCollected());
    Until(&HasDrawn, "the draw to be noted");
  }
}

TEST_F(TutorialJourney, AMissionThatIsDoneUnaskedEnds) {
  Start();
  MetaServer::ModifyClientInfo([](auto& info) { info.passedTutorialCheckpoints.clear(); });
  Restart();
  Expect("CurrentMissionText", "Make your first draws");
  // The text of the mission has to change with the language at once, without a restart. The
  // mission itself was never started by its button, and the draw must end it just the same.
  Click("SettingsButton");
  ClickText("English");
  ClickText("Deutsch");
  Close();
  Expect("CurrentMissionText", "Deine ersten Ziehungen");
  GameTriggersManager::Fire(DrawRewardCollected());
  ExpectGone("CurrentMissionText");
  EXPECT_FALSE(tutorial::MissionHub::Instance()->MissionInProgress());
}

class MissionOfTheRiflemen : public TutorialJourney {
 protected:
  // Hides the Begin of TutorialJourney, and its argument means something else: false leaves the
  // mission unstarted and has nothing to do with phones.
  void Begin(bool isStarted = true) {
    Start();
    MetaServer::ModifyClientInfo([](auto& info) { info.passedTutorialCheckpoints.clear(); });
    Edit([](auto& profile) {
      // The mission needs the reward of the second chapter and riflemen of level 1. With 10 shards
      // they can be trained to level 2, which the tests wait for.
      profile.collectedOneTimeRewards.emplace_back("chapter_2");
      auto& riflemen = *profile.inventory->cards.At("usa_infantry");
      riflemen.level = 1;
      riflemen.shards = 10;
    });
    Restart();
    Expect("CurrentMissionText", "Train your riflemen");
    if (isStarted) Click("ButtonStart");
  }
  // Changes the profile at the backend, from where the running client hears of it later. Whoever
  // relies on the new values has to wait for them, as the test with the coins does.
  void Edit(const std::function<void(protomodel::player::Profile&)>& change) {
    StandIn().EditProfile(MetaServer::Profile()->Id(), change);
  }
};

TEST_F(MissionOfTheRiflemen, EndsWithThoseOfEitherNation) {
  Begin();
  Edit([](auto& profile) { profile.inventory->cards.At("germany_infantry")->shards = 10; });
  ChooseNation(protomodel::cards::Nation::Germany);
  FollowUntil([this] { return static_cast<bool>(Find("MetaCardsUIWindow")); });
  Click("Cards/germany_infantry/InDeck");
  Expect("UnitInfoUIWindow", "Grenadiers");
  FollowUntil([] {
    return std::ranges::count(MetaServer::Profile()->clientInfo->passedTutorialCheckpoints, "mission_troops") > 0;
  });
}

TEST_F(MissionOfTheRiflemen, LeadsToThemWhateverElseThePlayerTouches) {
  Begin();
  FollowUntil([this] { return static_cast<bool>(Find("MetaCardsUIWindow")); });
  // The player takes the riflemen out of the deck, puts them back and opens another card. The
  // guidance has to find its way to the riflemen from there.
  Click("Deck/UnitCardSlot1/AtRest");
  Click("Deck/UseButton");
  Expect("Deck/UnitCardSlot1", "MG");  // in their place
  Click("Cards/usa_infantry/AtRest");
  Click("Cards/UseButton");
  Click("Cards/usa_machine_gun/InDeck");
  Expect("UnitInfoUIWindow", "Machine Gunners");
  FollowUntil([] { return MetaServer::Profile()->inventory->cards.At("usa_infantry")->level == 2; });
  // FollowUntil taps where it is led, so a trained machine gun would mean that the finger had
  // pointed at the wrong card.
  EXPECT_EQ(MetaServer::Profile()->inventory->cards.At("usa_machine_gun")->subLevel, 0);
}

TEST_F(MissionOfTheRiflemen, EndsWhenTheyAreTrainedUnasked) {
  Begin(false);
  Edit([](auto& profile) { profile.inventory->cards.At("usa_infantry")->level = 2; });
  Expect("CurrentMissionText", "Make your first draws");
}

// A tap would offer him to trade his tokens.
TEST_F(MissionOfTheRiflemen, PointsAtNothingThatThePlayerCannotPay) {
  const auto coins = [] { return MetaServer::Profile()->GetCurrencyAmount(protomodel::common::CurrencyId::Coins); };
  Begin();
  Edit([](auto& profile) { profile.currencies[protomodel::common::CurrencyId::Coins] = 60; });
  // The client must know of the 60 coins before the loop waits for less than 60. Otherwise an
  // older, smaller amount could pass for a paid training.
  Until([&] { return coins() == 60; }, "the coins for his first training");
  FollowUntil([&] { return coins() < 60; });
  // What is left after the first training doesn't pay for another, so the finger has to go. It
  // must stay away when the cards are opened again, and return by itself once there are 60 coins.
  ExpectGone("Window/Finger");
  Close();
  FollowUntil([this] { return static_cast<bool>(Find("Deck/InfoButton")); });
  ExpectGone("Window/Finger");
  Edit([](auto& profile) { profile.currencies[protomodel::common::CurrencyId::Coins] = 60; });
  Expect("Deck/TrainButton");  // of the card that is still selected
  Expect("Window/Finger");
}

TEST_F(TutorialJourney, TheFirstTrainingIsExplained) {
  Start();
  // Makes the explanation count as not yet seen, since it is given only once.
  MetaServer::ModifyClientInfo([](auto& info) { info.battleManagerAiClicked = false; });
  Click("BattleButton");
  Click("Training/Available");
  Click("VsAIButton");
  Expect("TutorialWindow", "Sergeant Miller");
  Wait(500ms);
  Picture("training");
  FollowUntil([this] { return !Find("TutorialWindow/Box"); });
}

TEST_F(TutorialJourney, TheFieldManualHoldsThePagesOfThePlayedChapters) {
  const auto open = [this] {
    Click("BattleButton");
    ClickText("Bootcamp");
    Click("KnowledgeBaseWidget");
  };
  Start();
  open();
  Expect("PageNumber", "Page 1 of 11");
  ClickText("Cover and retreat");
  Expect("PageNumber", "Page 7 of 11");
  Expect("InfoPanelContainer", "Houses hide two squads, until they fall.");
  Picture("book");
  // The manual is open while its pages become fewer, from 11 to 8. The reader stays on page 7, as
  // the chapter of that page is still among the played ones.
  MetaServer::ModifyClientInfo([](auto& info) { info.nextTutorialChapter = 2; });  // as on another device
  Expect("PageNumber", "Page 7 of 8");
  Expect("InfoPanelContainer", "Houses hide two squads, until they fall.");

  Start({.isPhone = true});  // where the list is longer than its place
  open();
  Expect("PageNumber", "Page 1 of 10");
  // Going back from the first page leads to the last, whose title lies at the end of the long
  // list.
  Click("PrevButton");
  Expect("PageNumber", "Page 10 of 10");
  Wait(1s);
  const auto bottomOf = [this](const char* name) {
    return Expect(name)->GetComponent<RectTransform>()->WorldCorners()[0].y;
  };
  // Corner 0 is the lower left one and y grows upwards. The title of the selected page may not lie
  // below the panel's edge, so the list must have scrolled to it.
  EXPECT_GE(bottomOf("Selected/Title"), bottomOf("SelectorPanel"));
  Picture("book_end");
}

TEST_F(TutorialJourney, AChaptersRewardIsTakenFromItsPanel) {
  Start({.endsInMenu = false});
  MetaServer::ModifyClientInfo([](auto& info) { info.nextTutorialChapter = 3; });
  Click("BattleButton");
  ClickText("Bootcamp");
  ClickText("Hold the line");
  // The first attempt is refused. The button has to work again after the message, and the reward
  // must still be there to be taken.
  StandIn().SetTrouble(Backend::Trouble::Refused, RpcMethod::OneTimeReward);
  Click("ChapterInfo/CollectButton");
  Click("UIWidgetPopupSomethingWentWrong/AcceptButton");
  StandIn().SetTrouble(Backend::Trouble::None);
  Click("ChapterInfo/CollectButton");
  TakeRewards(*this, "BattlesManagerUIWindow");
  ClickText("Bootcamp");
  Expect("ChaptersList");
  EXPECT_FALSE(Find("ChapterInfo"));  // It waits for a chapter to be chosen.
}

TEST_F(TutorialJourney, AChapterStartsWhileARewardIsStillOnItsWay) {
  Start();
  MetaServer::ModifyClientInfo([](auto& info) { info.nextTutorialChapter = 1; });
  Click("BattleButton");
  ClickText("Bootcamp");
  // The answers stay late until the chapter is open, so the reward is still under way when the
  // player presses the button to play.
  StandIn().SetTrouble(Backend::Trouble::Late);
  ClickText("Collect");
  ClickText("Hold the line");
  Click("PlayButton");
  Expect("ObjectivesContainer");
  StandIn().SetTrouble(Backend::Trouble::None);
  FollowUntil([] { return !Stalled().empty(); });
  GoBackUntil(*this, [this] { return TopWindow() == "BattlesManagerUIWindow"; });
  // A second client asks the backend, because what friends see doesn't show on the player's own
  // screens. He has to count as online again once he is back from the battle.
  const Partner partner(Settings());
  const auto status = [&] { return partner.Ask(calls::GetPlayerStatus, MetaServer::Profile()->Id())->status; };
  Until([&] { return status() == protomodel::player::PlayerStatus::Online; }, "his friends to see him back");
}

}  // namespace
}  // namespace game
