/*
 * Launches whole battles from a started client and checks what the launch hands to the simulation,
 * what the result screen receives and what stays in memory afterwards. Most tests follow one path:
 * the client is started, the profile or configuration in MetaServer is edited, StartBattle runs
 * the launch, the running frame is read, and ExpectLobby waits for the way back. Edits come before
 * StartBattle, because the player's record is built from them during the launch. Results arrive
 * through KeepResult, which StartClient registers, so tests that call Start themselves do without
 * it. Screens keeps its state in statics, which outlive a single test.
 */
#include <gmock/gmock.h>

#include <set>

#include "battle/content/engine_db.h"
#include "battle/content/room_player_profile.h"
#include "battle/contracts/battle_hud_window.h"
#include "battle/contracts/battle_loading_screen.h"
#include "battle/contracts/game_recording.h"
#include "battle/contracts/rts_game.h"
#include "battle/launch/battle_mode_launcher.h"
#include "battle/launch/bot_profile_creator.h"
#include "battle/launch/map_launch_settings.h"
#include "battle/launch/runtime_config_builder.h"
#include "battle/launch/runtime_config_map_utils.h"
#include "battle/launch/session_replay_load_controller.h"
#include "battle/session/battle_unload_tools.h"
#include "battle/statistics/match_data.h"
#include "client/testing/battle_journey.h"
#include "client/testing/keep_result.h"
#include "client/testing/number_from.h"
#include "framework/controllers_tree/controller_registration.h"
#include "framework/locators/global_services.h"
#include "meta/rules/card_collection.h"
#include "meta/rules/map_selection.h"
#include "meta/server/meta_server.h"
#include "platform/assets/assets.h"
#include "platform/core/id_hash.h"
#include "platform/lockstep/math/floating.h"
#include "platform/scene/scenes.h"
#include "platform/tasks/frame_loop.h"
#include "platform/testing/test_allocations.h"
#include "platform/world/models.h"
#include "protomodel/all_messages.h"
#include "simulation/buildings/building_systems.h"
#include "simulation/flow/commands.h"
#include "simulation/flow/globals.h"
#include "simulation/flow/teams.h"
#include "simulation/model/map.h"
#include "simulation/scenario/need.h"
#include "simulation/skills/modifiers.h"
#include "ui/popups/something_went_wrong.h"
#include "ui/routes/battle_states.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/routes/lobby_states.h"

#include "backend/backend.h"

namespace game::launch {
namespace {

using namespace std::chrono_literals;
using battle::BattleMode;
using lockstep::PlayerRef;
using lockstep::ToDouble;
using protomodel::common::CurrencyId;
using simulation::RuntimeConfig;
using simulation::RuntimePlayer;
using ::testing::ElementsAre;

// Stands in for the loading screen and the HUD, and lets a test act at each call that the launch makes to them.
class Screens final : public Implements<battle::IBattleLoadingScreen, battle::IBattleHudWindow> {
 public:
  // Static, because the container creates the object and the test has no handle on it. While it is
  // empty, each call merely takes a frame.
  static inline std::function<void()> OnCall;
  static inline bool IsShown = false;

  Task<> Show(bool) override {
    // Set before the wait in Call, so a launch that breaks at this very call still counts as shown
    // and owes a Hide.
    IsShown = true;
    return Call();
  }
  Task<> Hide(bool isAnimated) override {
    IsShown = false;
    // A Hide without animation finishes at once and doesn't run OnCall, so it neither counts as a
    // step of the launch nor fails in a test.
    return isAnimated ? Call() : CompletedTask();
  }
  Task<> ShowOpponents(std::string, battle::BattleProfiles, int, BattleMode) override { return Call(); }
  Task<> ShowMapTutorial(double, CancellationToken) override { return Call(); }
  Task<> Open() override { return Call(); }
  void Init() override {}
  void Setup(bool, BattleMode, bool, int) override {}
  void Setup(int) override {}
  void EnableCancelButton(bool) override {}
  void SetOnClickCancel(std::function<Task<>()>) override {}

 private:
  static Task<> Call() {
    // The frame in between makes OnCall run while the launch is suspended on this task. What
    // OnCall throws then reaches the launch through its co_await.
    co_await NextFrame();
    if (OnCall) OnCall();
  }
};

// A screen that fails with the battle still behind it, and can't be taken away either.
class BrokenResult final : public Implements<IGameOverState> {
 public:
  // Without a co_await this is a plain function, so the exception leaves the call itself and not a
  // task that was returned first.
  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr, CancellationToken) override {
    throw InvalidOperationException("The result is broken.");
  }
  Task<> OnStop(CancellationToken) override { throw InvalidOperationException("The broken result stays."); }
};

// Adds the usual start of the client and shortcuts into the current frame to BattleJourney. Player
// and Map read that frame anew at each call, so they belong between StartBattle and the end of the
// battle.
class LaunchTest : public BattleJourney {
 protected:
  void StartClient(std::string player = "veteran", bool watchesScreens = false) {
    // A hook left by an earlier test would refer to that test's step and break this launch, so it
    // goes before the new client can call it.
    Screens::OnCall = nullptr;
    Start({.player = std::move(player), .services = [watchesScreens](ContainerBuilder& builder) {
             RegisterController<KeepResult>(builder);
             // One object answers for both interfaces, so the calls to the loading screen and to
             // the HUD form one sequence that a test can count through.
             if (watchesScreens) builder.Register<Screens>(Lifetime::Singleton).AsImplementedInterfaces();
           }});
  }

  // Dismisses the popup by its button if one is due. Both ways end with no popup on the screen, so
  // false checks that the player was told nothing.
  void ExpectApology(bool isTold) {
    if (isTold) ClickText(SomethingWentWrongPayload::DefaultNonBlocking().ButtonText);
    ExpectGone("UIWidgetPopupSomethingWentWrong");
  }

  // The reference points into the frame, and the pointer behind it isn't tested, so the index has
  // to be that of a player who has his record already. Copy the record if it's needed after the
  // battle has moved on.
  static const RuntimePlayer& Player(int index) { return *Frame().PlayerData<RuntimePlayer>(PlayerRef(index)); }
  // The configuration holds only a reference to the map, which the frame's assets resolve to the
  // scene's name.
  static std::string Map() { return Frame().Find(Frame().Setup<RuntimeConfig>().Map)->scene; }
};

// Gives the profile's cards levels, a skin and skills, starts a battle and looks for each of them
// in the record of player 0. The second half fills a RoomPlayerProfile from the same profile and
// checks it against a configuration that shrinks step by step.
TEST_F(LaunchTest, ThePlayerFightsWithWhatHeOwns) {
  StartClient();
  auto& inventory = *MetaServer::Profile()->inventory;
  auto& tank = *inventory.cards.At("usa_tank");
  tank.level = 5;
  tank.subLevel = 1;
  tank.masteryLevel = 2;
  tank.skin = "usa_tank_winter";
  auto& skill = tank.skillBySlot[0].Set();
  skill.id = "unit_landing";
  skill.rarity = skill.level = 1;
  auto& unlisted = tank.skillBySlot[1].Set();
  unlisted.id = "unit_sharp_eyes";
  unlisted.rarity = 9;  // at which the configuration gives it no effect
  unlisted.level = 1;
  // Slots 0 and 2 now hold the same skill and slot 1 one without effect, so of three filled slots
  // a single skill may reach the battle.
  tank.skillBySlot[2] = skill;  // where another device has put it
  AllowError("For buff sight was added 0 effects");
  inventory.cards.At("usa_pillbox")->level = 4;
  // Taken before the battle for its order: the position of a card here is also its position in the
  // record's cards and modifiers.
  const auto deck = MetaServer::Profile()->GetCurrentDeckCards();
  const auto config = MetaServer::Config();
  StartBattle();

  const auto& player = Player(0);
  EXPECT_EQ(player.id, MetaServer::Profile()->Id());
  EXPECT_FALSE(player.activateBot);
  EXPECT_TRUE(Player(1).activateBot);
  // Which side the player gets is left open, so only the sum is certain: 1 + 2 or 2 + 1.
  EXPECT_EQ(player.team + Player(1).team, 3);
  // Builds the bot's profile a second time from his record. It has to give the frame that the
  // record carries, or what the screens show of him would differ from the battle.
  EXPECT_EQ(IdHash(BotProfileCreator::CreateFakeProfileForBot(Player(1)).SelectedFrame()), Player(1).frame);
  EXPECT_EQ(player.defaultSquadIdHash, IdHash("usa_infantry"));
  EXPECT_NEAR(ToDouble(player.buildingsModifiers.modifier), 1.25, 1e-4);
  EXPECT_EQ(
      std::ranges::find(player.buildingCards, IdHash("usa_pillbox"), &simulation::RuntimePlayerCard::idHash)->level, 4);

  // The deck, and behind it the squad that the general's skill brings in at his level.
  ASSERT_EQ(player.cards.size(), deck.size() + 1);
  EXPECT_EQ(player.general.idHash, IdHash("usa_general_scout"));
  EXPECT_EQ(player.cards.back().idModifierHash, IdHash("usa_infantry_gen"));
  EXPECT_EQ(player.cards.back().level, 3);
  EXPECT_NEAR(ToDouble(player.skillModifiers.at(0).modifier), 1.1, 1e-4);
  EXPECT_NEAR(ToDouble(player.general.passiveSkills[0].modifier), 0.02, 1e-4);

  // The general's squad stands behind the deck, so it doesn't shift this index.
  const auto at = static_cast<std::size_t>(std::ranges::find(deck, "usa_tank") - deck.begin());
  const auto& modifiers = player.modifiers.at(at);
  const auto byLevel = CardCollection::FetchLevelModifier(5, 1, *CardCollection::GetCardsSettings("usa_tank", *config));
  // Keeps the comparisons below from passing with a level that changes nothing, where each
  // modifier would be 1.
  EXPECT_GT(byLevel, 1.1);
  EXPECT_NEAR(ToDouble(modifiers.totalDamage), byLevel, 1e-4);
  // Health has two percent on top of the level that damage doesn't have: a level worth 1.2 would
  // give 1.2 * 1.02 = 1.224.
  EXPECT_NEAR(ToDouble(modifiers.health), byLevel * 1.02, 1e-4);
  EXPECT_NEAR(ToDouble(modifiers.fireRate.Multiplier), 0.04, 1e-4);
  EXPECT_EQ(player.cards[at].skinIdHash, IdHash("usa_tank_winter"));
  // An assertion that stops the test, because the next lines index the first skill.
  ASSERT_EQ(player.cards[at].skills.size(), 1u);
  EXPECT_EQ(player.cards[at].skills[0].TriggerType, simulation::CardSkillTriggerType::AfterSpawn);
  EXPECT_EQ(player.cards[at].skills[0].Effects.at(0).type, simulation::EffectType::MaxSpeed);

  // Other people's clients let him in, also when his nation can't be chosen any more.
  battle::RoomPlayerProfile record;
  record.Fill(*MetaServer::Profile(), *config, nullptr);
  config->common->nationsEnabled.clear();
  EXPECT_TRUE(record.IsPossible(*config));
  // Nor do levels and skins keep him out that are configured no longer.
  config->unitSkins.Remove("usa_tank_winter");
  // The new limits lie below what the profile has: level 2 against the tank's 5 and the pillbox's
  // 4, and mastery 1 against the tank's 2.
  for (auto& [rarity, settings] : config->cardsSettings->byRarity) settings->maxLevel = 2;
  config->common->maxMasteryLevel = 1;
  // The record was filled under the old limits and has to be refused now, which shows that
  // IsPossible looks at them. Filling it again has to bring the same profile within the new ones.
  EXPECT_FALSE(record.IsPossible(*config));
  record.Fill(*MetaServer::Profile(), *config, nullptr);
  EXPECT_TRUE(record.IsPossible(*config));
  // Also of those steps that nobody can rise by any more.
  for (auto& [rarity, settings] : config->cardsSettings->byRarity) settings->subLevels = 0;
  config->common->maxMasteryLevel = 0;
  record.Fill(*MetaServer::Profile(), *config, nullptr);
  EXPECT_TRUE(record.IsPossible(*config));
}

// The nation's level may be higher than any that a card has.
TEST_F(LaunchTest, WithoutBuildingCardsAllBuildingsGrowWithTheNation) {
  Start({.player = "veteran", .config = R"({"featureFlags": {"building_cards_meta": {"isEnabled": false}}})"});
  auto& levels = MetaServer::Profile()->inventory->progress->levelByNation;
  // Above the levels 4 and 5 that the cards have in the test before, and it has to count in full
  // instead of being cut to a card's limit.
  levels[protomodel::cards::Nation::USA] = 15;
  StartBattle();
  // Puts the building into the running simulation for player 0 without any order, so the modifier
  // can be read from the entity itself.
  const auto pillbox = simulation::InstantiateBuilding(Stage(), {lockstep::AssetIdOf("Battle/Buildings/usa/Pillbox")},
                                                       {30, 0, -60}, {}, PlayerRef(0));
  EXPECT_NEAR(ToDouble(simulation::GetModifiers(Stage(), pillbox).health), 1.75, 1e-4);
}

// Wins two against two by the enemy's loss of points and compares the result and its statistics
// with what was seen in the battle.
TEST_F(LaunchTest, TheResultTellsHowTheBattleWent) {
  StartClient();
  const int winsBefore = MetaServer::Profile()->gameInfo->battlesWon;
  StartBattle(BattleMode::PvpMode2X2, "ThreeBridges", "Blitz");  // which begins with fewer points
  // Stepping by hand brings the battle to second 100 without waiting for it: at 300 ms a step that
  // takes about 334 steps from zero.
  lockstep::SessionRunner::Default()->SetDeltaTimeType(lockstep::DeltaTimeType::Manual);
  while (Frame().GameTime() < 100) lockstep::SessionRunner::Default()->Advance(300ms);
  // The battle has to run on by itself again, or nobody would lose the last point and the lobby
  // would not come.
  lockstep::SessionRunner::Default()->SetDeltaTimeType(lockstep::DeltaTimeType::Real);
  // With two in each team, player 2 must be an enemy if player 1 is the ally. The record is
  // copied, because its id, team and nation are needed after the battle's frame is gone.
  const auto enemy = Player(Player(1).team == Player(0).team ? 2 : 1);
  // With one point left the next loss ends the battle by its own rules, so the reason is
  // OutOfPoints and no surrender.
  simulation::GetTeam(Stage(), enemy.team).state.victoryPoints = 1;
  ExpectLobby();

  const auto& result = *KeepResult::Result;
  EXPECT_EQ(MetaServer::Profile()->gameInfo->battlesWon, winsBefore + 1);
  EXPECT_FALSE(result.isDefeat);
  EXPECT_EQ(result.reason, simulation::DefeatReason::OutOfPoints);
  EXPECT_EQ(result.matchState.loseTeamId, std::to_string(enemy.team));
  EXPECT_EQ(result.matchState.opponentRating, enemy.rating);
  EXPECT_EQ(result.matchState.playerStates.size(), 4u);
  // The 100 seconds stepped by hand and about one more until the last point goes.
  EXPECT_NEAR(result.matchState.durationSec, 101, 2);
  // What the enemy began with, not what was left to him: the series below has the same 450 at
  // second 0.
  EXPECT_EQ(result.matchStatistics.opponentVictoryPoints, 450);
  EXPECT_EQ(
      result.matchState.playerStates.At(MetaServer::Profile()->Id())->profileSnapshot->cards.At("usa_infantry")->level,
      10);

  const auto& all = *result.matchStatistics.matchStatistics;
  const auto& team = *all.teamsStatistics.At(result.matchState.loseTeamId);
  // Keyed by the second of the battle, so the first entry is at 0 and the last one at durationSec.
  const auto& points = team.victoryPointsReductionStatistics->timeSeries;
  EXPECT_GT(points.size(), 2u);
  EXPECT_NEAR(points.At(0), 450, 1);
  EXPECT_LE(points.At(result.matchState.durationSec), 0);
  EXPECT_GT(team.troopLimitDynamicStatistics->timeSeries.At(result.matchState.durationSec), 8);
  EXPECT_EQ(all.battleStatistics->strategicPointsOwnershipStatistics.size(), 3u);
  for (const auto& [id, series] : all.battleStatistics->strategicPointsOwnershipStatistics)
    EXPECT_TRUE(result.shownStrategyPoints.contains(static_cast<simulation::CapturePointId>(id))) << id;
  EXPECT_GT(team.totalSupply, 200);
  const auto& units = *all.unitsStatisticsByPlayer.At(enemy.id);
  EXPECT_TRUE(units.tierUpgradeStatistics);
  // The enemy's nation isn't fixed, so the card to look for depends on the record that was copied.
  const auto& infantry = units.statisticsByCardId.At(enemy.nation == 1 ? "germany_infantry" : "usa_infantry");
  EXPECT_GE(infantry->statistics.At(protomodel::match::PlayerMatchStatisticsType::SquadsCreated)->value, 2);
}

TEST_F(LaunchTest, TheMapIsTheChosenOneOrAnOwnedOne) {
  using Mode = protomodel::requests::BattleMode;
  // An owned selection comes first, then an owned priority map, then some owned map that can be
  // played. In the fifth case neither wish is owned, so Coastlane is drawn and the priority map
  // stays for later.
  const struct {
    std::vector<protomodel::String> owned;
    const char *selected, *priority, *expected;
    bool keepsPriority;
  } cases[] = {
      {{"RiverPort"}, "", "", "RiverPort", false},
      {{"Coastlane", "RiverPort"}, "RiverPort", "", "RiverPort", false},
      {{"Coastlane", "RiverPort"}, "", "RiverPort", "RiverPort", false},
      {{"Coastlane", "RiverPort"}, "Coastlane", "RiverPort", "Coastlane", false},
      {{"Coastlane", "ThreeBridges"}, "RiverPort", "RiverPort", "Coastlane", true},
      {{"Lost", "RiverPort"}, "ThreeBridges", "", "RiverPort", false},
  };
  StartClient();
  const auto& container = battle::RuntimeConfigContainerAsset::Of(battle::EngineDB::Assets());
  for (const auto& [owned, selected, priority, expected, keepsPriority] : cases)
    for (int draw = 0; draw < 8; ++draw) {
      // Everything is set anew for each draw, because finding a map can use up the priority map
      // and the next draw would start from another state.
      MetaServer::Profile()->inventory->maps = owned;
      MapSelectionExt::SetSelectedMapId(selected, Mode::PvpMode1X1);
      PriorityMapHelper::ClearPriorityMap(Mode::PvpMode1X1);
      if (*priority) PriorityMapHelper::SetPriorityMap(*MetaServer::Config()->maps.At(priority));
      // In these cases a selection is usable exactly if it's also the expected map. For RiverPort
      // selected without being owned, GetSelectedMapId has to answer with an empty id.
      const bool isSeen = std::string_view(selected) == expected;
      EXPECT_EQ(RuntimeConfigMapUtils::GetSelectedMapId(Mode::PvpMode1X1), isSeen ? selected : "") << selected;
      EXPECT_EQ(RuntimeConfigMapUtils::GetAvailablePlayableMap(container, BattleMode::PvpMode1X1).sceneName, expected);
      // Checked after the map was asked for, since that call is what removes the priority map.
      EXPECT_EQ(!PriorityMapHelper::GetPriorityMap(Mode::PvpMode1X1).empty(), keepsPriority);
    }
}

// Goes through the tutorials in their order. With nothing completed the builder has to give the
// first one; each round adds its id to the completed ones, until an ordinary battle with the id
// TutorialId{} comes out.
TEST_F(LaunchTest, ScriptedBattlesComeBeforeAllOthers) {
  Start({.player = "veteran", .config = R"({"featureFlags": {"new_tutorial_enabled": {"isEnabled": false}}})"});
  // Asks for an ordinary PvpMode1X1 in each round, so a scripted battle can only come from the
  // profile's progress.
  const auto provider = New<battle::BattleModeProvider>(battle::BattleDescription{
      .BattleMode = BattleMode::PvpMode1X1,
      .BattleModeConfig = GlobalServices::Get<RuntimeConfigBuilder>()->GetBattleModeConfig(BattleMode::PvpMode1X1)});
  auto& completed = MetaServer::Profile()->clientInfo->completedTutorials;
  // Empties the list in the profile itself, to which completed refers, and keeps the old content
  // to put it back at the end.
  const auto all = std::exchange(completed, {});
  const struct {
    simulation::TutorialId next;
    const char* map;  // any where it is empty
  } cases[] = {{simulation::TutorialId::FirstBattle, "Coastlane_FirstBattle"},
               {simulation::TutorialId::FTUE2, "Coastlane"},
               {simulation::TutorialId::ThirdBattle, "Coastlane"},
               {simulation::TutorialId::FourthBattle, ""},
               {simulation::TutorialId::FifthBattle, "RiverPort"},
               {simulation::TutorialId{}, ""}};
  for (const auto& [next, map] : cases) {
    const auto build = GlobalServices::Get<RuntimeConfigBuilder>()->BuildRuntimeConfig(provider);
    // Building the configuration is a task that may need several frames, so frames have to pass
    // before its result is read.
    Until([&] { return build.IsDone(); });
    const auto& config = build.Result();
    const auto scene = battle::SceneNameOf(battle::EngineDB::Assets(), config.Map);
    EXPECT_EQ(config.currentTutorialId, static_cast<int>(next));
    EXPECT_EQ(scene, *map ? map : scene);
    // A static flag that the builder sets on the way. The last round checks that it's taken back
    // for an ordinary battle.
    EXPECT_EQ(BotSettingsContainer::IsFTUE, next != simulation::TutorialId{});
    completed.push_back(static_cast<int>(next));
  }
  completed = all;
}

// Plays the modes in turn and compares what remains in the lobby after each battle. The first
// round of six may load things that stay, so it sets the measure, and live allocations are counted
// from the end of the second.
TEST_F(LaunchTest, BattlesOfEveryModeLeaveNothingBehind) {
  constexpr BattleMode kModes[] = {BattleMode::AiMode1X1,     BattleMode::PvpMode1X1, BattleMode::PvpMode2X2,
                                   BattleMode::RankedMatches, BattleMode::WhatIf,     BattleMode::CommunityTournaments};
  StartClient();
  AllowError("CommunityTournaments");
  for (const auto& name : Models::Names()) Models::Shape(name);  // They stay, and chance decides who brings which.
  // The bundles that are loaded at the moment. It's declared before the two subscriptions that
  // refer to it, so it also outlives them.
  std::set<std::string> files;
  const auto loads = Assets::BundleEvents().Loaded.Subscribe([&](const std::string& file) {
    // The pictures of portraits stay in memory, and chance decides which of them the bots wear.
    if (file.find("/Art/") == std::string::npos) files.insert(file);
  });
  const auto unloads = Assets::BundleEvents().Unloaded.Subscribe([&](const std::string& file) { files.erase(file); });
  std::optional<std::tuple<std::set<std::string>, std::size_t, std::size_t>> afterFirstRound;
  // At least 20, whatever the environment asks for: twelve battles go into the two rounds of
  // warming up, and the remaining eight may leave 8 * 60 = 480 allocations.
  const auto count = static_cast<std::size_t>(std::max(NumberFrom("GAME_BATTLES", 20), 20));
  StandIn().EditProfile(MetaServer::Profile()->Id(), [&](auto& profile) {
    profile.currencies[CurrencyId::StandardTickets] = static_cast<std::int64_t>(count);  // for the ranked ones
  });
  std::int64_t allocations = 0;  // that were left after the second round
  for (std::size_t i = 0; i < count; ++i) {
    const auto mode = kModes[i % std::size(kModes)];
    SCOPED_TRACE(Format("battle {0}, {1}", i, mode));
    StartBattle(mode, "");
    EXPECT_EQ(Frame().PlayerCount(), mode == BattleMode::PvpMode2X2 ? 4 : 2);
    // Weak pointers don't keep the services alive, so they show afterwards whether anything else
    // does. They have to be taken while the battle still runs.
    const std::weak_ptr<Object> services[] = {
        BattleServices::Get<battle::IRTSGame>(), BattleServices::Get<battle::IBattleModeProvider>(),
        BattleServices::Get<battle::BattleProfileHolder>(), BattleServices::Get<battle::GameRecording>()};
    Wait(1s);
    // Six modes is an even number, so each mode ends the same way in every round and the rounds
    // stay comparable.
    i % 2 == 0 ? Win() : Lose();
    ExpectLobby();
    EXPECT_EQ(KeepResult::Result->isDefeat, i % 2 != 0);
    // Gives whatever is released late the time to go before it's counted.
    Wait(3s);

    for (const auto& service : services) EXPECT_TRUE(service.expired());
    const std::tuple left{files, Scenes::FindComponents<Transform>(true).size(), Scenes::All().size()};
    // At i = 5 the optional is still empty, so the value is stored and compared with itself. From
    // i = 6 on it's compared with that stored one.
    if (i + 1 >= std::size(kModes)) EXPECT_EQ(left, afterFirstRound = afterFirstRound.value_or(left));
    if (i + 1 == 2 * std::size(kModes)) allocations = s_liveAllocations;
  }
  // Each battle makes hundreds of subscriptions, controllers and statistics. The rest is the stand-in's and the log's.
  EXPECT_LT(s_liveAllocations - allocations, 60 * static_cast<std::int64_t>(count - 2 * std::size(kModes)));
}

// Breaks the launch at each call to the screens in turn, once by an exception and once by ending
// the battle's services. Afterwards the same client has to be able to start a battle.
TEST_F(LaunchTest, ALaunchThatFailsOrIsCancelledAnywhereLeadsBackToTheLobby) {
  // Has to match the calls that run OnCall during a launch. With a higher number the last step
  // would not be reached, and the expected exception would be missing.
  constexpr int kCallsOfALaunch = 5;
  StartClient("recruit", true);
  for (const bool isCancelled : {false, true})
    for (int step = 1; step <= kCallsOfALaunch; ++step) {
      SCOPED_TRACE(Format("step {0}, cancelled: {1}", step, isCancelled));
      // The counter is the lambda's own copy: for step 3 it goes 3, 2, 1, 0 and acts at the third
      // call. Then it turns negative, so calls made while cleaning up pass untouched.
      Screens::OnCall = [isCancelled, left = step]() mutable {
        if (--left != 0) return;
        if (!isCancelled) throw InvalidOperationException("The screen is broken.");
        BattleServices::DeInitialise();
      };
      // A cancelled launch also ends with an exception for its caller. The difference is that only
      // a failure is told to the player.
      EXPECT_ANY_THROW(StartBattle());
      ExpectLobby();
      ExpectApology(!isCancelled);
      // Holds for step 1 too, where the call that fails may be Show itself.
      EXPECT_FALSE(Screens::IsShown);
      EXPECT_FALSE(lockstep::SessionRunner::Default());
    }

  // Without tickets the backend refuses a ranked match.
  Screens::OnCall = nullptr;
  // Edits the profile on the backend's side, since it's the backend that has to refuse the match.
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](auto& profile) { profile.currencies.Clear(); });
  AllowError("BeginMatch");
  StartBattle(BattleMode::RankedMatches);
  ExpectLobby();

  // After ten broken launches and a refused one, nothing may be left that keeps a battle from
  // starting.
  StartBattle();
  EXPECT_TRUE(BattleServices::Get<battle::IRTSGame>()->IsRunning());
}

TEST_F(LaunchTest, ABattleEndsWithTheScreensThatFail) {
  Start(
      {.player = "veteran", .services = [](ContainerBuilder& builder) { RegisterController<BrokenResult>(builder); }});
  AllowError("A root state has failed");
  AllowError("The result is broken");
  AllowError("The broken result stays");
  StartBattle();
  Win();
  // The result can't be shown, so the button of this apology is the player's only way on to the
  // lobby.
  ClickText(SomethingWentWrongPayload::DefaultNonBlocking().ButtonText);
  ExpectLobby();
  EXPECT_FALSE(lockstep::SessionRunner::Default());
  StartBattle();
  EXPECT_TRUE(BattleServices::Get<battle::IRTSGame>()->IsRunning());
}

TEST_F(LaunchTest, ARecordingReplaysAtAnySpeed) {
  StartClient();
  StartBattle();
  // The checksum is taken for frame 600, so the battle has to be past it.
  Until([] { return Frame().Number() > 600; });
  const auto checksum = Game().ChecksumAt(600);
  // Taken before LeaveBattle, as the recording belongs to the running game.
  const auto recording = Record();
  LeaveBattle();

  const auto controller = GameObject::Create("Replay")->AddComponent<RTSGameReplayController>();
  for (const float speed : {4.0f, 1.0f}) {
    controller->SetSimulationSpeedMultiplier(speed);
    const auto runner = SessionReplayLoadController::StartReplayGameInternal(recording);
    Wait(2s);
    // Two seconds of waiting are 8 seconds of the battle at speed 4, give or take 0.8, and 2 at
    // speed 1, give or take 0.2.
    EXPECT_NEAR(ToDouble(Frame().GameTime()), 2 * speed, 0.2 * speed);
    Until([] { return Frame().Number() > 600; });
    // The same frame has to have the same state as in the battle, however fast it was reached.
    EXPECT_EQ(Game().ChecksumAt(600), checksum);
    runner->Shutdown();
  }
}

// Starts a scenario whose settings replace the team, the decks and the initial state, and leaves
// out what the launch has to fill in.
TEST_F(LaunchTest, AScenarioBringsItsOwnSeatsAndDecks) {
  StartClient("recruit");
  LoadingSettings settings{.TutorialBattleId = protomodel::tutorial::TutorialBattle::Chapter1};
  auto& map = settings.MapSettings;
  map.Mode = BattleMode::PvpMode2X2;
  map.Map = battle::AssetRefMap::Parse("Battle/Maps/ThreeBridges/Map");
  map.PlayerTeam = 2;
  map.PlayerDeck = {.Cards = {{"usa_rocket_team", 3}}};
  map.PlayerState = decltype(map.PlayerState)::Parse("Battle/Rules/RichStart");
  // Three separate copies of one configuration, so the changes below concern the first enemy
  // alone.
  map.Enemy1Config = map.Enemy2Config =
      map.AllyConfig = {.BotPrototype = battle::AssetRefEntityPrototype::Parse("Battle/Bot/Sparring")};
  map.Enemy1Config.BotNation = protomodel::cards::Nation::Germany;
  // Names a general but no cards, and yet the bot has to get some, as the check of his cards below
  // shows.
  map.Enemy1Config.CustomDeck = {.General = {"germany_general_sky", 7}};
  const auto launch = New<BattleModeLauncher>(map.Mode)->StartAlternativeTutorial(settings);
  Until([&] { return launch.IsDone(); });

  ASSERT_EQ(launch.Status(), TaskStatus::Succeeded);
  EXPECT_EQ(Map(), "ThreeBridges");
  EXPECT_TRUE(Frame().Setup<RuntimeConfig>().isNewTutorial);
  EXPECT_EQ(Frame().Setup<RuntimeConfig>().initialPlayerStateRef, map.PlayerState);
  // The player and his ally take seats 0 and 2, the enemies 1 and 3. Seat 1 is the first enemy's,
  // recognisable by the level 7 of his general.
  EXPECT_THAT((std::vector{Player(0).team, Player(1).team, Player(2).team, Player(3).team}), ElementsAre(2, 1, 2, 1));
  EXPECT_EQ(Player(0).defaultSquadIdHash, IdHash("usa_rocket_team"));
  EXPECT_EQ(Player(1).general.level, 7);
  EXPECT_GT(Player(1).cards.size(), 1u);
  // Starting the chapter counts in the profile, once.
  EXPECT_EQ(MetaServer::Profile()->clientInfo->chapterReplays.Get(settings.TutorialBattleId), 1);
}

}  // namespace
}  // namespace game::launch
