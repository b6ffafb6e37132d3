/*
 * Checks the battle's rules by running whole simulations on the test assets and looking at the
 * frame between ticks. Battle drives one simulation: inputs go in through Advance, Send or Join,
 * each of which runs one tick, and errors, state changes and defeats are gathered for the test to
 * compare. ScriptedBattle starts with its players joined and the tutorial's commands allowed.
 * Other tests pin down the bytes in which commands, settings and player data travel, and check
 * that malformed ones are refused. The battles share one set of rules, but each has a frame of its
 * own.
 */
#include <gmock/gmock.h>

#include <set>

#include "platform/core/json.h"
#include "platform/lockstep/navigation/navigation_system.h"
#include "platform/lockstep/session.h"
#include "platform/lockstep/transform.h"
#include "simulation/buildings/building_systems.h"
#include "simulation/combat/damageable.h"
#include "simulation/combat/events.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/events.h"
#include "simulation/economy/player_state.h"
#include "simulation/economy/resource_system.h"
#include "simulation/economy/victory_points_systems.h"
#include "simulation/flow/avatars.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/flow/checksums.h"
#include "simulation/flow/events.h"
#include "simulation/flow/statistics.h"
#include "simulation/flow/teams.h"
#include "simulation/flow/victory_points.h"
#include "simulation/model/markers.h"
#include "simulation/scenario/events.h"
#include "simulation/scenario/need_checker.h"
#include "simulation/scenario/tags.h"
#include "simulation/scenario/trigger_events.h"
#include "simulation/squads/recruitment.h"
#include "simulation/squads/squad.h"
#include "simulation/testing/test_battle.h"
#include "simulation/weapons/weapon.h"

namespace game::simulation {
namespace {

using test::MakeConfig;
using test::MakePlayer;
using ::testing::ElementsAre;
using ::testing::HasSubstr;

// Loads the assets at the first call and keeps them for the whole run. The numbers of commands and
// the ids of events are looked up in these same rules, so a battle and its helpers agree on them.
const std::shared_ptr<const BattleRules>& TestRules() {
  static const auto rules = std::make_shared<const BattleRules>(test::LoadAssets());
  return rules;
}

// One simulation and its frame, with a record of what happened. Tests may change the frame
// directly between ticks; the systems see the change at the next Advance.
class Battle {
 public:
  explicit Battle(const RuntimeConfig& config = MakeConfig(), std::int32_t playerCount = 2)
      : _simulation(TestRules(), {playerCount, ToBytes(config)},
                    [this](Severity severity, const std::string& text) {
                      if (severity == Severity::Error) errors.push_back(text);
                    }),
        frame(_simulation) {
    // Runs the first tick without any input, so a new battle is already in the state Init, and
    // "Init" is the first entry of its course. Tests that count ticks must count this one too.
    Advance();
  }

  // Runs one tick, then turns its events into short texts in the order in which they were raised,
  // such as "Ending", "1 OutOfPoints" or "bot 3". Comparing the course therefore checks the order
  // as well as the events themselves.
  void Advance(const std::vector<Input>& inputs = {}) {
    _simulation.Advance(frame, inputs);
    _simulation.ForEachEvent([&](const FrameEvent& event) {
      if (const auto* const changed = As<EventOnGameStateChanged>(event))
        course.push_back(ToString(GameState(changed->gameState)));
      if (const auto* const defeat = As<EventOnPlayerDefeated>(event))
        course.push_back(std::to_string(defeat->teamIdx) + " " + ToString(defeat->reason));
      if (const auto* const surrender = As<EventOnPlayerSurrendered>(event))
        course.push_back("bot " + std::to_string(PlayerRef(surrender->player).Index()));
    });
  }
  // Writes the command to bytes, as it would travel, and runs the tick that carries it. Its
  // effects can be checked as soon as this returns.
  void Send(std::int32_t player, const Command& command) {
    Advance({{.player = PlayerRef(player), .bytes = TestRules()->commands.Write(command)}});
  }
  // The players join the teams in turn.
  void Join() {
    // Player i goes to team i % 2 + 1: of four players, 0 and 2 form team 1 while 1 and 3 form
    // team 2. All their data arrives in a single tick.
    std::vector<Input> inputs;
    for (std::int32_t i = 0; i < frame.PlayerCount(); ++i)
      inputs.push_back(test::PlayerDataOf(i, MakePlayer(static_cast<std::uint8_t>(i % 2 + 1))));
    Advance(inputs);
  }
  Globals& State() { return frame.Globals<Globals>(); }
  // The events of this class since the last tick began.
  template <class E>
  std::vector<E> Events() {
    // Copies the events out. What a test raises by calling a rule directly, after the last
    // Advance, is found here too, without another tick.
    std::vector<E> events;
    _simulation.ForEachEvent([&](const FrameEvent& event) {
      if (const auto* const one = As<E>(event)) events.push_back(*one);
    });
    return events;
  }
  // The first that the player owns.
  template <class Kind>
  EntityRef Owned(std::int32_t player) {
    // If the player owns nothing of this kind, the result is an empty reference.
    for (const auto [entity, kind, owner] : frame.Filter<Kind, PlayerComponent>())
      if (owner.value == PlayerRef(player)) return entity;
    return {};
  }

 private:
  template <class E>
  static const E* As(const FrameEvent& event) {
    // The cast is static, so the type must be checked first: the rules tell which class belongs to
    // the event's id, and an event of another class gives null.
    return TestRules()->events.TypeOf(event.id) == Type::Of<E>() ? &static_cast<const E&>(event) : nullptr;
  }

  // Must stay ahead of frame: members are built in the order of their declaration, and the frame
  // is built from the simulation.
  Simulation _simulation;

 public:
  Frame frame;
  std::vector<std::string> errors;
  std::vector<std::string> course;  // states, and players who lost or gave up
};

// One of a tutorial, with all its players.
class ScriptedBattle : public Battle {
 public:
  // Config is static because it runs before the base class exists. Join is called here, so the
  // battle has begun by the time the test gets it.
  explicit ScriptedBattle(std::int32_t playerCount = 2) : Battle(Config(), playerCount) { Join(); }

  // From the first player, with its fields as data.
  template <class C>
  void Order(const char* json) {
    Send(0, FromJson<C>(json));
  }
  // Gives the first squad with exactly this tag, or an empty reference if no squad has it.
  EntityRef Tagged(std::string_view wanted) {
    for (const auto [entity, squad, tag] : frame.Filter<Squad, TutorialStringTag>())
      if (tag.tag == wanted) return entity;
    return {};
  }

 private:
  static RuntimeConfig Config() {
    auto config = MakeConfig();
    // Without this the scenario commands would be refused: CommandTest shows that an ordinary
    // battle turns them down, while a new tutorial refuses only number 20.
    config.isNewTutorial = true;
    return config;
  }
};

// Takes each battle through Init, Ready, Battle, Ending and Stopped. The cases differ only in how
// the battle is lost, and each names the entries its loss must add to the course.
TEST(BattleTest, GoesFromItsStartToItsEnd) {
  struct Case {
    const char* name;
    std::int32_t playerCount;
    void (*lose)(Battle& battle);
    std::vector<std::string> end;
  };
  const Case cases[] = {
      {"victory points",
       2,
       [](Battle& battle) {
         GetTeam(battle.frame, 1).state.victoryPoints = battle.frame.DeltaTime();  // what one tick takes
         battle.Advance();
       },
       {"1 OutOfPoints", "Ending"}},
      {"lost buildings",
       2,
       [](Battle& battle) {
         // A headquarters without health isn't noticed until the next tick, which then declares
         // the team beaten.
         battle.frame.Get<Damageable>(TryGetTeam(battle.frame, 2)->state.headquartersRef)->health = 0;
         battle.Advance();
       },
       {"2 LostBuildings", "Ending"}},
      {"surrender", 2, [](Battle& battle) { battle.Send(0, SurrenderCommand()); }, {"1 Surrender", "Ending"}},
      {"surrender of two",
       4,
       [](Battle& battle) {
         // Player 3 is of team 2. Giving up twice counts once, so the battle goes on until his
         // team mate, player 1, gives up as well. Only then has the whole team surrendered.
         battle.Send(3, SurrenderCommand());
         battle.Send(3, SurrenderCommand());
         EXPECT_EQ(battle.State().gameState, GameState::Battle);
         battle.Send(1, SurrenderCommand());
       },
       {"bot 3", "bot 1", "2 Surrender", "Ending"}},
  };
  for (const auto& [name, playerCount, lose, end] : cases) {
    SCOPED_TRACE(name);
    Battle battle(MakeConfig(), playerCount);
    EXPECT_EQ(battle.State().gameState, GameState::Init);
    // Only one player's data has come, so the battle waits in Ready, and the surrender that
    // follows has no effect.
    battle.Advance({test::PlayerDataOf(1, MakePlayer(2))});
    battle.Send(1, SurrenderCommand());  // before the others are there
    EXPECT_EQ(battle.State().gameState, GameState::Ready);
    battle.Join();
    battle.Advance();
    // The constructor ran tick 1, the lone player's data came in tick 2, his surrender in tick 3,
    // and Join ran tick 4. The tick after it is the first that moves the clock, hence exactly one
    // DeltaTime below.
    EXPECT_EQ(battle.State().gameStartFrame, 4);
    EXPECT_EQ(battle.State().timestampSeconds, battle.frame.DeltaTime());
    // Stopping is refused while the battle is being fought. The same command is accepted further
    // down, once the state is Ending.
    battle.Send(1, StopGameCommand());
    EXPECT_EQ(battle.State().gameState, GameState::Battle);

    // Drops the states passed so far, so that the comparison sees only what the loss adds.
    battle.course.clear();
    lose(battle);
    // Read when the battle is already lost. The clock has to stand still during Ending, so one
    // more tick mustn't change it.
    const auto time = battle.State().timestampSeconds;
    battle.Advance();
    EXPECT_EQ(battle.State().gameState, GameState::Ending);
    EXPECT_EQ(battle.State().timestampSeconds, time);
    EXPECT_EQ(battle.course, end);
    battle.Send(1, StopGameCommand());
    EXPECT_EQ(battle.State().gameState, GameState::Stopped);
    // Stopping clears the frame of its entities, not just the state.
    EXPECT_TRUE(battle.frame.Entities().empty());
    // The text behind << is evaluated only if the check fails, so errors[0] is never read from an
    // empty list.
    EXPECT_TRUE(battle.errors.empty()) << battle.errors[0];
  }
}

TEST(BattleTest, RunsEachSystemOnceAndFightsOnlyInBattle) {
  Battle battle;
  // Collects the distinct answers of the battle systems. {false} means that all are off and {true}
  // that all are on; a mixture would give both values, and having no such system would give an
  // empty set. Either would fail the checks below.
  const auto fighting = [&] {
    std::set<bool> areOn;
    for (const auto* const system : battle.frame.Systems())
      if (dynamic_cast<const IBattleStateSystem*>(system)) areOn.insert(battle.frame.IsEnabled(*system));
    return areOn;
  };
  EXPECT_THAT(fighting(), ElementsAre(false));
  battle.Join();
  EXPECT_THAT(fighting(), ElementsAre(true));
  battle.Send(0, SurrenderCommand());
  EXPECT_THAT(fighting(), ElementsAre(false));

  std::set<std::string> names;
  // Groups may share a class, so they are passed over. For any other system the insertion fails if
  // its class name is already in the set, which means that it would run twice in a tick.
  for (const auto* const system : battle.frame.Systems())
    EXPECT_TRUE(dynamic_cast<const SystemGroup*>(system) || names.insert(ClassNameOf(*system)).second);
}

TEST(BattleTest, PlayersTakeTheirPlaces) {
  Battle battle(MakeConfig(), 4);
  battle.Join();
  auto& frame = battle.frame;
  // Player 2 is the second to join team 1, after player 0. That is why he takes slot 1 and spawn
  // spot 1, while the headquarters belongs to player 0.
  const PlayerRef second(2);  // of team 1
  const auto& team = GetPlayerTeam(frame, second);
  EXPECT_EQ(GetInitializedPlayerCount(team), 2);
  EXPECT_EQ(team.slots[1].player, second);
  EXPECT_EQ(team.state.initialVictoryPoints, 1000);
  EXPECT_EQ(frame.Get<PlayerComponent>(team.state.headquartersRef)->value, PlayerRef(0));
  EXPECT_EQ(frame.Get<Transform3D>(team.state.headquartersRef)->position.y, 1);
  EXPECT_GT(battle.State().distanceBetweenHQs, 99);

  const auto avatar = TryGetPlayerAvatarRef(frame, second);
  EXPECT_EQ(frame.Get<TeamPlayerSpawnSpot>(avatar)->index, 1);
  int retreatPoints = 0;
  for (const auto [entity, point, owner, spot] : frame.Filter<RetreatPoint, PlayerComponent, TeamPlayerSpawnSpot>())
    retreatPoints += owner.value == second && spot.index == 1;
  EXPECT_EQ(retreatPoints, 1);
  const auto& recruiter = *TryGetRecruiter(frame, second);
  EXPECT_EQ(Round(recruiter.spawnRotation), 270);
  const auto spawnPoint = TryGetSpawnPoint(frame, second, SpawnPointType::DefaultSoldier);
  // The recruiter keeps its spawn point relative to the headquarters, so it is brought into the
  // world before it is compared. The small tolerance allows for rounding in the fixed-point
  // rotation.
  EXPECT_LT(Distance(frame.Get<Transform3D>(team.state.headquartersRef)->ToWorld(recruiter.spawnPoint),
                     frame.Get<Transform3D>(spawnPoint)->position),
            0.01_fp);

  int squads = 0;
  for (const auto [entity, squad, owner] : frame.Filter<Squad, PlayerComponent>())
    squads += owner.value == second && squad.tier == 1;
  EXPECT_EQ(squads, 1);
  int bunkers = 0;
  for (const auto [entity, building, owner] : frame.Filter<Building, PlayerComponent>())
    bunkers += owner.value == second && building.assetConf.id == AssetIdOf("Buildings/Bunker");
  EXPECT_EQ(bunkers, 1);

  const auto& statistics = *TryGetStatistics(frame, second);
  EXPECT_EQ(*frame.Resolve(statistics.createdUnitsByTags).Find(EntityTag::Fast | EntityTag::Cheap), 1);
  EXPECT_EQ(frame.Resolve(statistics.recruitConfigsByMetaHashcode).Count(), 2);
  EXPECT_EQ(frame.Resolve(statistics.availableUnitsById).Count(), 1) << "the deck has no card of the tank";
  EXPECT_EQ(frame.Resolve(frame.Resolve(statistics.availableUnitsByTier).Find(1)->ids)[0].supply, 40);
  EXPECT_TRUE(frame.Resolve(statistics.availableBuildingsByType).Contains(ConstructionType::HQFortification));
  EXPECT_EQ(frame.Resolve(frame.Get<SkillStates>(avatar)->skillStates).Count(), 1);
  EXPECT_EQ(battle.State().neutralBuildingModifiers.modifier, 1.5_fp);

  // Counted before the same data is sent a second time. Players may repeat their data, and that
  // mustn't give them a second squad or bunker.
  const auto entities = frame.Entities().size();
  battle.Join();
  EXPECT_EQ(frame.Entities().size(), entities) << "data that comes again makes nothing again";
}

TEST(BattleTest, ModesChangeTheRules) {
  auto config = MakeConfig();
  auto& modifiers = config.GlobalBattleModifiers;
  modifiers.NumericModifiers = {{NumericModifierKey::InitialVictoryPoints, 10, 0.5_fp}};
  modifiers.FlagModifiers = {{FlagModifierKey::DisableVictoryPoints, true},
                             {FlagModifierKey::DestroyStrategyPoints, true}};
  Battle battle(config);
  battle.Join();
  // The addend comes before the multiplier: (1000 + 10) * 0.5 = 505. The other way round it would
  // be 510.
  EXPECT_EQ(battle.State().teams[0].state.victoryPoints, 505);
  EXPECT_FALSE(battle.frame.IsEnabled(*battle.frame.FindSystem<VictoryPointsSystem>()));
  EXPECT_TRUE(battle.frame.IsEnabled(*battle.frame.FindSystem<RecruitmentSystem>()));
  // DestroyStrategyPoints has removed the points that take victory points from the enemy, so no
  // entity with this component is left.
  EXPECT_FALSE(battle.frame.Singleton<VictoryPointsDebiting>());
}

TEST(BattleModifiersTest, ModesReplaceWhatIsThere) {
  GlobalBattleModifiers modifiers{
      {{NumericModifierKey::GlobalSpreadModifier, 1, 1}, {NumericModifierKey::InitialVictoryPoints, 2, 1}}, {}};
  // A key that is already there is replaced in its place, both numbers together:
  // GlobalSpreadModifier goes from 1 and 1 to 4 and 0.5 and stays first. A new key is appended, so
  // CapturePointSpeed comes last although it is merged first.
  modifiers.Merge(
      {{{NumericModifierKey::CapturePointSpeed, 3, 1}, {NumericModifierKey::GlobalSpreadModifier, 4, 0.5_fp}},
       {{FlagModifierKey::DisableVictoryPoints, false}}});
  // A flag can be listed and still be off. Its entry is printed, but it doesn't count as enabled.
  EXPECT_FALSE(modifiers.IsFlagEnabled(FlagModifierKey::DisableVictoryPoints));
  EXPECT_EQ(modifiers.Print(),
            "Global modifiers\nNumericModifiers:\n"
            "GlobalSpreadModifier - Addend: 4 Multiplier: 0.5\n"
            "InitialVictoryPoints - Addend: 2 Multiplier: 1\n"
            "CapturePointSpeed - Addend: 3 Multiplier: 1\n"
            "FlagModifiers:\nDisableVictoryPoints - Enabled: False\n");
}

TEST(VictoryPointsTest, FallToWhatTheBattleProtects) {
  struct Case {
    std::int32_t team;
    bool isTutorial;
    FP expected;
  };
  for (const auto& [teamIdx, isTutorial, expected] : {Case{1, false, 1}, Case{1, true, 10}, Case{2, false, 5}}) {
    auto config = MakeConfig();
    config.isTutorial = isTutorial;
    Battle battle(config);
    auto& team = *TryGetTeam(battle.frame, teamIdx);
    // At a twentieth of a second a tick this is about 1.5 points. Team 1 falls to 1 in an ordinary
    // battle. In the tutorial it ends at 10, and team 2 at 5, both above where they started, so
    // the limit also lifts a score that is already below it.
    team.state.victoryPoints = 1 + 10 * battle.frame.DeltaTime();
    VictoryPointsChange(battle.frame, team);
    EXPECT_EQ(team.state.victoryPoints, expected);
  }
}

// --- What players send

std::unique_ptr<Command> EmptyCommand(std::int32_t number) { return test::EmptyCommand(TestRules()->commands, number); }

TEST(CommandTest, HaveTheirNumbersAndStates) {
  // Gives the class name behind each number. typeid looks through the reference at the object
  // itself, so it names the command's own class and not the base.
  const auto names = [](std::initializer_list<int> numbers) {
    std::vector<std::string> all;
    for (const auto number : numbers) {
      const auto made = EmptyCommand(number);
      const auto& command = *made;
      all.push_back(game::detail::SimpleNameFrom(game::detail::RawNameOf(typeid(command))));
    }
    return all;
  };
  // The number travels in front of a command's fields. Inserting a command in the middle of the
  // list would shift those behind it, and peers would read one command as another.
  EXPECT_THAT(names({14, 20, 40}), ElementsAre("SurrenderCommand", "StopGameCommand", "ChecksumBroadcastCommand"));
  // Numbers run from 1 to Count, so the next one has no command.
  EXPECT_EQ(EmptyCommand(TestRules()->commands.Count() + 1), nullptr);

  const struct {
    bool isNewTutorial;
    TutorialId step;
    std::vector<int> refused;
  } cases[] = {
      {false, {}, {16, 17, 19, 20, 23, 24, 25, 26, 27, 28, 29, 30, 31, 32, 33}},  // players could decide the battle
      {true, {}, {20}},                                                           // the battle isn't over
      {false, TutorialId::FourthBattle, {20, 33}},
  };
  for (const auto& c : cases) {
    auto config = MakeConfig();
    config.isNewTutorial = c.isNewTutorial;
    config.currentTutorialId = static_cast<std::int32_t>(c.step);
    Battle battle(config);
    battle.Join();
    std::vector<int> refused;
    // Each command is asked with empty fields, so only the state and the kind of battle decide.
    // The cast to a reference throws if a command from number 3 on can't be executed at all.
    for (int number = 3; number <= TestRules()->commands.Count(); ++number)
      if (!dynamic_cast<IExecutableCommand&>(*EmptyCommand(number)).CanExecute(battle.frame)) refused.push_back(number);
    EXPECT_EQ(refused, c.refused);
  }
}

TEST(CommandTest, IsRefusedWhenItCantBeRight) {
  const auto& types = TestRules()->commands;
  // Builds a command by hand: its number 6 in 16 bits, the count in two halves with the lower one
  // first, then eight zero bytes for each squad. The count and the squads really there are given
  // apart, so that they can disagree.
  const auto stop = [](std::uint32_t count, std::size_t entities) {
    auto bytes = ToBytes(
        std::array<std::uint16_t, 3>{6, static_cast<std::uint16_t>(count), static_cast<std::uint16_t>(count >> 16)});
    bytes.resize(bytes.size() + entities * 8);
    return bytes;
  };
  // Shows that the form itself is right: 6 + 1000 * 8 = 8006 bytes are accepted. Below, 1024
  // squads make 8198 bytes and are refused, although their count is true.
  EXPECT_TRUE(types.Read(stop(1000, 1000)));
  // A number is two bytes, the lower first, so {14, 1} is 14 + 256 = 270. The huge count matters
  // because 0x7FFFFFFF * 8 doesn't fit in 32 bits: a size computed there could wrap round and seem
  // to match.
  const std::pair<const char*, std::vector<std::uint8_t>> cases[] = {
      {"no number", {6}},
      {"number 0", {0, 0}},
      {"a number beyond the list", {14, 1}},
      {"fewer squads than it says", stop(3, 2)},
      {"more", stop(2, 3)},
      {"a negative count", stop(0xFFFFFFFF, 2)},
      {"a huge count", stop(0x7FFFFFFF, 2)},
      {"more than a device can write", stop(1024, 1024)},
      {"a tag longer than the command", {23, 0, 0xFE, 0xFF, 0x01, 'a'}},
  };
  for (const auto& [name, bytes] : cases) EXPECT_FALSE(types.Read(bytes)) << name;
}

// The bits of each field, in the order in which they travel.
TEST(SetupTest, RecordsLieAsPeersExpect) {
  using Layout = std::vector<std::pair<std::uint64_t, int>>;
  // Packs the values one behind the other without padding. A width above 64 is written in pieces
  // that each repeat the value, so such entries are used only for runs of zeros, as {0, 6 * 64}
  // for six empty fields of 64 bits.
  const auto bytesOf = [](const Layout& layout) {
    BitStream stream;
    for (auto [value, bits] : layout)
      for (; bits > 0; bits -= 64) stream.SerializeBits(value, std::min(bits, 64));
    return stream.Written();
  };
  // Fixed-point numbers travel in 64 bits, of which the lowest 16 are the fraction. A cooldown of
  // 3 is therefore sent as 3 * 65536 = 196608.
  constexpr std::uint64_t kOne = 1 << 16;

  // Fields not set here are expected as zeros or as their defaults. A bool takes a single bit, so
  // a field added or widened moves everything behind it, also within the bytes.
  auto config = FromJson<RuntimeConfig>(R"({"Seed": 1, "chosenBotBuildingOrderIndexes": [2], "activateBotCooldown": 3,
      "mapSize": 4, "mapGroundLevel": 5, "isSoftTutorial": true, "logsType": "GeneralAllSkills", "isNewTutorial": true,
      "currentTutorialId": 7, "teamCount": 2, "GlobalBattleModifiers": {
          "NumericModifiers": [{"Key": "SupplyIncomeModifier", "Addend": 8, "Multiplier": 9}],
          "FlagModifiers": [{"Key": "DestroyStrategyPoints", "Enabled": true}]}})");
  config.Map = {20};
  config.botPrototypeRef = {21};
  config.skillsContainer = {22};
  // clang-format off
  EXPECT_EQ(ToBytes(config), bytesOf({
      {1, 32}, {20, 64}, {0, 6 * 64}, {21, 64}, {1, 1}, {1, 16}, {2, 8}, {0, 64}, {3 * kOne, 64}, {4, 32},
      {5 * kOne, 64}, {0, 64}, {0b010, 3}, {6, 8}, {1, 1}, {22, 64}, {7, 32}, {2, 8},
      {1, 32}, {11, 32}, {8 * kOne, 64}, {9 * kOne, 64}, {1, 32}, {2, 32}, {1, 1},  // the modifiers
      {0b101101, 6}}));                                                             // the switches of movement

  // A text is one bit, 16 bits of length and then its bytes: "a" takes 25 bits and the name, which
  // isn't set, 17. The order on the wire is that of the record, not of this JSON: the card's
  // isSkill is given third here but is sent before its idHash.
  const auto player = FromJson<RuntimePlayer>(R"({"id": "a", "icon": 1, "frame": 2, "rating": 3,
      "modifiers": [{"idHashcode": 4, "health": 5, "damageRadius": {"idHashcode": 6, "Additive": 7},
                     "tags": "Medic", "rarity": 8}],
      "nation": 9, "defaultSquadIdHash": 10, "general": {"idHash": 11, "level": 12, "skillIds": [13]},
      "cards": [{"idHash": 1, "idModifierHash": 2, "isSkill": 1, "level": 4, "subLevel": 5, "masteryLevel": 6,
                 "skinIdHash": 7, "skills": [{"IdHash": 8, "Duration": 9, "TriggerType": "Always", "Effects": [
                     {"targetType": "Team", "timeInOutInSec": 1, "type": "SwitchDeployment", "value": 2}]}]}],
      "buildingsModifiers": {"modifier": 14}, "buildingsLevel": 15, "team": 2, "activateBot": true, "winStreak": 16,
      "nationLevel": 17})");
  EXPECT_EQ(ToBytes(player), bytesOf({
      {0, 1}, {1, 16}, {'a', 8}, {0, 17}, {1, 32}, {2, 32}, {3, 32}, {0, 2 * 64},
      {1, 32}, {4, 32}, {0, 64}, {5 * kOne, 64}, {0, 13 * 160}, {6, 32}, {0, 64}, {7 * kOne, 64}, {0, 64}, {2, 64},
      {8, 32},                                                                          // the modifiers
      {9, 32}, {10, 32}, {11, 32}, {12, 32}, {13, 32}, {0, 2 * 32}, {0, 2 * 96},        // up to the general's skills
      {1, 32}, {1, 32}, {7, 32}, {2, 32}, {4, 32}, {6, 32}, {5, 32}, {1, 32},           // the card
      {1, 32}, {8, 32}, {9 * kOne, 64}, {7, 8}, {1, 32}, {2, 8}, {kOne, 64}, {32, 8}, {2 * kOne, 64},  // its skill
      {0, 32}, {14 * kOne, 64}, {15, 32}, {0, 2 * 64}, {2, 8}, {1, 1}, {16, 32}, {17, 32}, {0, 32}}));
  // clang-format on
}

TEST(PlayerDataTest, TravelsWhole) {
  auto sent = MakePlayer(2);
  // Two cards with nothing but defaults, so that the list's length and empty entries are seen to
  // survive as well.
  sent.buildingCards.resize(2);
  RuntimePlayer received;
  FromBytes(ToBytes(sent), received);
  EXPECT_TRUE(EqualFields(sent, received));
  EXPECT_EQ(received.cards[0].skinIdHash, 2);
  EXPECT_EQ(received.ToString(), "RuntimePlayer(id: player-2, name: Åsa, rating: 0)");
}

TEST(PlayerDataTest, IsRefusedWhenItCantBeRight) {
  const auto bytes = ToBytes(MakePlayer(1));
  // Starts from good data each time and spoils one thing, so that a refusal can have no other
  // cause.
  const auto changed = [&](auto change) {
    auto player = MakePlayer(1);
    change(player);
    return ToBytes(player);
  };
  std::vector<std::pair<std::string, std::vector<std::uint8_t>>> cases = {
      {"nothing", {}},
      {"no team", changed([](RuntimePlayer& player) { player.team = 0; })},
      {"a third team", changed([](RuntimePlayer& player) { player.team = 3; })},
      {"another side", changed([](RuntimePlayer& player) { player.team = 2; })},
      {"an unknown effect",
       changed([](RuntimePlayer& player) { player.cards[0].skills[0].Effects[0].type = EffectType(33); })},
      {"too much",
       [&] {
         // The data is good up to its end and one byte follows. Reading must use up all the bytes,
         // or the rest would pass unnoticed.
         auto all = bytes;
         all.push_back(0);
         return all;
       }()},
  };
  // Cuts the data at every seventh length, so that it ends inside many different fields. Each of
  // them must notice that the bytes have run out.
  for (std::size_t length = 1; length < bytes.size(); length += 7)
    cases.emplace_back("its first " + std::to_string(length),
                       std::vector(bytes.begin(), bytes.begin() + static_cast<std::ptrdiff_t>(length)));
  // The number of modifiers stands behind two texts and five numbers.
  auto huge = bytes;
  // The texts take 17 bits each and 8 for each of their 8 + 4 bytes, as Å is two bytes. With the
  // five numbers that makes 34 + 96 + 96 + 128 = 354 bits, so the count begins inside byte 44.
  // Filling bytes 45 to 48 sets 26 of its 32 bits. A field added before the modifiers must be
  // added here too.
  for (std::size_t i = 0; i < 4; ++i) huge[(2 * 17 + 8 * (8 + 4) + 3 * 32 + 2 * 64) / 8 + 1 + i] = 0xFF;
  cases.emplace_back("a huge list", huge);
  auto wordy = MakePlayer(1);
  wordy.name.resize(kMostRecordBytes, 'a');
  // Writing needs a higher limit than usual here, or the test itself couldn't produce the
  // oversized record.
  cases.emplace_back("more than a device can write", ToBytes(wordy, 2 * kMostRecordBytes));

  Battle battle;
  // Player 0 must already be in team 1: team 2 is a valid number, and it is wrong only for someone
  // who has taken his place on the other side.
  battle.Join();
  const auto* const before = battle.frame.PlayerData<RuntimePlayer>(PlayerRef(0));
  for (const auto& [name, data] : cases) {
    battle.errors.clear();
    // Bad data from a player mustn't stop the battle for the others. The tick runs to its end,
    // logs exactly one error and keeps the earlier data, which the comparison of pointers shows to
    // be the same object.
    battle.Advance({{.player = PlayerRef(0), .kind = InputKind::PlayerData, .bytes = data}});
    EXPECT_THAT(battle.errors, ElementsAre(HasSubstr("FormatException"))) << name;
    EXPECT_EQ(battle.frame.PlayerData<RuntimePlayer>(PlayerRef(0)), before) << name;
  }

  auto config = MakeConfig();
  config.teamCount = 3;
  // A wrong configuration, unlike a player's data, has nothing earlier to fall back on, so no
  // battle is made and the constructor throws.
  EXPECT_THROW(Battle{config}, FormatException);
  EXPECT_THROW(Battle(MakeConfig(), 5), ArgumentOutOfRangeException);
}

// --- Statistics

TEST(StatisticsTest, CountsForWhoeverItConcerns) {
  Battle battle;
  battle.Join();
  auto& frame = battle.frame;
  const PlayerRef me(0);
  const PlayerRef enemy(1);
  const auto mine = battle.Owned<Unit>(0);
  const auto theirs = battle.Owned<Unit>(1);
  const auto squad = battle.Owned<Squad>(1);
  // Everything in this loop is reported three times but may count just once, for the first player.
  // Supply spent, for instance, must come to 150 and not 450, and the missing players mustn't
  // cause an error.
  for (const auto player : {me, PlayerRef(), PlayerRef(3)}) {  // the others have no avatar
    ProcessSquadKilledStatistics(frame, squad, player);
    ProcessSupplySpentStatistics(frame, player, 150);
    ProcessPointCapturedStatistics(frame, frame.Singleton<VictoryPointsDebiting>(), player);
    ProcessPointCapturedStatistics(frame, frame.Singleton<RallyPoint>(), player);
    ProcessRestoredHealthStatistics(frame, theirs, player, 7);
    ProcessRestoredHealthStatistics(frame, GetTeam(frame, 1).state.headquartersRef, player, 9);
  }
  // First blood depends on this count, which the statistics don't raise themselves. It was 0 for
  // the first player's kill; now it is 1, so the enemy's kill comes too late.
  ++battle.State().killedSquadsCount;
  ProcessSquadKilledStatistics(frame, squad, enemy);
  ProcessSquadLostStatistics(frame, squad);
  ProcessBlockedDamageStatistics(frame, theirs, 2);
  ProcessDamageReceived(frame, theirs, 3);
  // Damage is valued by what it destroys: 25 of the soldier's health is a quarter, and a quarter
  // of 40 supply gives the 10 expected below.
  ProcessSquadEfficiencyCalculation(frame, mine, theirs, 25);  // a quarter of what costs 40

  // A key that was never counted gives 0 rather than an error, which lets the table ask for losses
  // the first player never had.
  const auto count = [&](auto dictionary, auto key) {
    const auto* const found = frame.Resolve(dictionary).Find(key);
    return found ? FP(*found) : FP();
  };
  const auto rifles = IdHash("rifles");
  const auto& my = *TryGetStatistics(frame, me);
  const auto& their = *TryGetStatistics(frame, enemy);
  const std::tuple<const char*, FP, FP> cases[] = {
      {"first blood", bool(my.firstBloodAchieved), 1},
      {"second blood", bool(their.firstBloodAchieved), 0},
      {"kills", my.killedSquadsAmount, 1},
      {"kills by card", count(my.killedSquadsById, rifles), 1},
      {"kills by type", count(my.killedSquadsByType, UnitType::Infantry), 1},
      {"kills by tier", count(my.killedSquadsByTier, 1), 1},
      {"kills by tags", count(my.killedSquadsByTags, EntityTag::Fast | EntityTag::Cheap), 1},
      {"own losses", count(my.lostSquadsById, rifles), 0},
      {"their losses", count(their.lostSquadsById, rifles), 1},
      {"supply spent", my.supplySpend.total, 150},
      {"points", my.resourcePointsCapturedAmount, 2},
      {"strategic points", my.strategicPointsCapturedAmount, 1},
      {"healed by card", count(my.restoredHealthById, rifles), 7},
      {"healed by type", count(my.restoredHealthByUnitType, UnitType::Infantry), 7},
      {"healed squads", count(my.restoredHealthByEntityType, EntityType::Squad), 7},
      {"repaired buildings", count(my.restoredHealthByEntityType, EntityType::Building), 9},
      {"repaired by type", count(my.restoredHealthByBuildingType, ConstructionType::Headquarters), 9},
      {"blocked", count(their.blockDamageById, rifles), 2},
      {"received", count(their.receivedDamageById, rifles), 3},
      {"efficiency", count(my.unitEfficiencyById, rifles), 10},
  };
  for (const auto& [name, counted, expected] : cases) EXPECT_EQ(ToString(counted), ToString(expected)) << name;
}

// --- Scenarios and conditions

TEST(ScenarioTest, BringsInASquadForWhomThePlaceSays) {
  struct Case {
    SpawnTeamType type;
    std::int32_t playerCount;
    PlayerRef owner;
    int team;
  };
  using enum SpawnTeamType;
  // Ally means the team mate, player 2 of four. With two players there is none, so the squad falls
  // to player 0 himself. A neutral squad has no owner, and its team is 0.
  for (const auto& [type, playerCount, owner, team] :
       {Case{My, 4, PlayerRef(0), 1}, Case{Ally, 4, PlayerRef(2), 1}, Case{Ally, 2, PlayerRef(0), 1},
        Case{Enemy, 4, PlayerRef(1), 2}, Case{Neutral, 2, PlayerRef(), 0}}) {
    SCOPED_TRACE(ToString(type));
    ScriptedBattle battle(playerCount);
    auto& frame = battle.frame;
    frame.Get<TaggedSpawnPoint>(frame.Singleton<TaggedSpawnPoint>())->TeamType = type;  // the first of two
    battle.Order<ActivateUnitSpawnPointCommand>(R"({"Tag": "guards"})");
    EXPECT_EQ(frame.Get<PlayerComponent>(battle.Tagged("guards"))->value, owner);
    EXPECT_EQ(frame.Get<TeamComponent>(battle.Tagged("guards"))->index, team);
    EXPECT_EQ(battle.Events<EventSquadMovedTriggerEvent>().size(), 1u);
    // Joining has already given each player one squad of rifles, so the new one makes two for its
    // owner. A neutral squad counts for nobody, and player 0 still has one.
    const auto created = TryGetStatistics(frame, owner ? owner : PlayerRef(0))->createdUnitsById;
    EXPECT_EQ(*frame.Resolve(created).Find(IdHash("rifles")), owner ? 2 : 1);
  }
}

TEST(ScenarioTest, SteersSquadsByTheirTags) {
  ScriptedBattle battle;
  auto& frame = battle.frame;
  battle.Order<ActivateUnitSpawnPointCommand>(R"({"Tag": "guards"})");
  const auto& guards = *frame.Get<Squad>(battle.Tagged("guards"));
  AddTagToSquadCommand tag;
  tag.Tag = "fourteen chars";
  tag.SquadRef = battle.Owned<Squad>(0);
  battle.Send(0, tag);
  // Stops the test if the tag is missing, since the orders below would then find no squad to
  // steer.
  ASSERT_EQ(battle.Tagged("fourteen chars"), tag.SquadRef);

  battle.Order<MoveSquadWithTagCommand>(R"({"Tag": "guards", "Target": {"x": 30, "z": -20}, "AttackAllowed": true})");
  EXPECT_EQ(guards.activeCommand, UnitCommand::MoveAggressive);
  // Only the place on the ground is compared, as the command gives no height. The squad may stop
  // up to a unit away from the point asked for.
  EXPECT_LT(Distance(guards.activeCommandPosition.XZ(), {30, -20}), 1);

  battle.Order<AttackUnitWithTag>(R"({"Tag": "fourteen chars", "EnemyTag": "guards"})");
  // An order against a tag is aimed at one unit of that squad, here the first, and not at the
  // squad's entity.
  const auto guard = frame.Resolve(guards.units)[0];
  EXPECT_EQ(frame.Get<Squad>(tag.SquadRef)->activeCommandTarget, guard);

  battle.Order<SetDamagerTagRestrictionCommand>(R"({"DamagerTag": "heroes", "TargetTag": "guards"})");
  for (const auto unit : frame.Resolve(guards.units)) EXPECT_EQ(frame.Get<Damageable>(unit)->canBeDamagedBy, "heroes");
  EXPECT_EQ(frame.Get<Damageable>(battle.Owned<Unit>(0))->canBeDamagedBy, "");

  SetInvulnerabilityThresholdCommand protect;
  // The first entity doesn't exist. It must be passed over without an error, and the guard behind
  // it still gets the threshold.
  protect.Entities = {{999, 1}, guard};
  protect.HpRatio = 0.5_fp;
  battle.Send(0, protect);
  EXPECT_EQ(frame.Get<Damageable>(guard)->hpThresholdWhenBecomeInvulnerable, 0.5_fp);

  // A tag that nobody has is logged and the order dropped; the battle goes on. The attacker is
  // looked up before the enemy, and each has a message of its own. A spawn point's message lists
  // the tags that do exist.
  battle.Order<AttackUnitWithTag>(R"({"Tag": "nobody", "EnemyTag": "guards"})");
  battle.Order<AttackUnitWithTag>(R"({"Tag": "guards", "EnemyTag": "nobody"})");
  battle.Order<ActivateUnitSpawnPointCommand>(R"({"Tag": "nobody"})");
  EXPECT_THAT(battle.errors,
              ElementsAre("The squad with tag nobody was not found", "The enemy unit with tag nobody was not found",
                          "No unit spawn point found with tag: nobody. Current tags: guards; guards; "));
}

TEST(ScenarioTest, SetsPropsSupplyAndScores) {
  ScriptedBattle battle;
  const auto props = [&] {
    int count = 0;
    for (const auto [entity, prop, team] : battle.frame.Filter<PropsForDetection, TeamComponent>())
      count += team.index == 1;
    return count;
  };
  battle.Order<ActivateDetectionPropsSpawnPointCommand>(R"({"Tag": "tower"})");
  // No props have this tag, though squads' spawn points do. Both props of the tower must still be
  // there afterwards.
  battle.Order<DestroyDetectionPropsCommand>(R"({"Tag": "guards"})");
  EXPECT_EQ(props(), 2);
  battle.Order<DestroyDetectionPropsCommand>(R"({"Tag": "tower"})");
  EXPECT_EQ(props(), 0);

  const auto& supply = TryGetPlayerState(battle.frame, PlayerRef(0))->supply;
  // Takes more than the player has, which leaves him 0 and not a debt: the 30 that follow are then
  // all he owns. Resource 4 goes elsewhere and mustn't change the supply.
  battle.Order<TutorialAddResourceCommand>(R"({"resourceType": 0, "amount": -500})");
  battle.Order<TutorialAddResourceCommand>(R"({"resourceType": 0, "amount": 30})");
  battle.Order<TutorialAddResourceCommand>(R"({"resourceType": 4, "amount": 30})");
  EXPECT_EQ(supply.ToInt(), 30);

  // There is no third team, so this changes nothing and logs nothing. Giving team 2 no scores sets
  // it to 0, which ends the battle in that same tick.
  battle.Order<SetScoresCommand>(R"({"TeamIndex": 3})");
  battle.Order<SetScoresCommand>(R"({"TeamIndex": 1, "Scores": 850.5})");
  battle.Order<SetScoresCommand>(R"({"TeamIndex": 2})");
  EXPECT_THAT(battle.course, ElementsAre("Init", "Ready", "Battle", "2 OutOfPoints", "Ending"));
  std::vector<std::string> told;
  // Only the last tick's events are left, those of the battle's end. Team 1 has lost about 1000 -
  // 850.5 = 149.5 points, told as the whole number 149, and team 2 all of its 1000.
  for (const auto& event : battle.Events<EventOnNeedEventSent>())
    told.push_back(ToString(NeedType(event.needType)) + " " + std::to_string(event.needParam.value));
  EXPECT_THAT(told,
              ElementsAre("PlayerFailGame 2", "TookVictoryPoints 149", "TookVictoryPoints 1000", "CheckGameState 4"));
  EXPECT_THAT(battle.errors, ElementsAre());
}

TEST(ScenarioTest, PropsFallOnceAndOpenTheWay) {
  Battle battle;
  auto& frame = battle.frame;
  const auto& navigation = NavigationSystem::Of(frame);
  // Kept to compare with later: the regions that units can cross while the prop still stands.
  const auto closed = navigation.OpenRegions(frame);
  const auto pistol = frame.Create();
  frame.Set(pistol, Weapon{.assetConfId = {AssetIdOf("Weapons/Pistol")}});
  // A pistol is too weak to fell a prop, so the way stays closed.
  TrySendPropDamagedEvent(frame, {.staticCollider = 0}, EntityRef(), pistol);
  EXPECT_TRUE(navigation.OpenRegions(frame) == closed);

  // Both hits come before the next tick. The first fells the prop, and the second finds it already
  // down, so only one event may be raised.
  for (const FP x : {1, 2}) TrySendPropDamagedEvent(frame, {.staticCollider = 0}, FPVector3{x, 0, 0}, EntityRef());
  EXPECT_EQ(battle.Events<EventOnHitProp>().size(), 1u);
  EXPECT_FALSE(navigation.OpenRegions(frame) == closed);
}

TEST(BattleTest, SquadsWithALifetimeGo) {
  Battle battle;
  battle.Join();
  const auto squad = InstantiateUnitSquad(battle.frame, {AssetIdOf("Squads/Rifles")}, {.player = PlayerRef(0)});
  battle.frame.Set(squad, AutoDestructable{.LifetimeSeconds = 2});
  // Two seconds are 40 ticks of a twentieth of a second. The squad must live through the 39th and
  // be gone after the 40th.
  for (int i = 0; i < 39; ++i) battle.Advance();
  EXPECT_TRUE(battle.frame.IsValid(squad));
  battle.Advance();
  EXPECT_FALSE(battle.frame.IsValid(squad));
}

// For the first of four players. His ally has a wounded squad and holds a point; an enemy has drawn first blood.
TEST(NeedTest, HoldsOrNot) {
  Battle battle(MakeConfig(), 4);
  battle.Join();
  auto& frame = battle.frame;
  // About two and a half seconds. The needs compare whole seconds, so the time counts as 2:
  // "LessOrEqual 2" holds and "Greater 2" doesn't.
  for (int i = 0; i < 50; ++i) battle.Advance();
  // 75 of 300 is 25 percent, the value the needs about health ask for. The squad is the ally's, so
  // the same need with myPlayer fails.
  frame.Get<Squad>(battle.Owned<Squad>(2))->health = 75;  // of 300
  const auto point = frame.Singleton<CapturePoint>();
  frame.Get<CapturePoint>(point)->state = CaptureState::Captured;
  // The ally's ownership is enough for "myA" to count as captured when player 0 asks.
  frame.Set(point, PlayerComponent{PlayerRef(2)});
  TryGetStatistics(frame, PlayerRef(3))->firstBloodAchieved = true;
  TryGetStatistics(frame, PlayerRef(3))->skillActivatedCount = 2;
  frame.Resolve(TryGetStatistics(frame, PlayerRef(0))->unitsBuiltByType).Set(UnitType::Infantry, 4);

  // Many needs come in pairs that differ in one field, so that a field which is ignored makes one
  // of the two fail. The team's headquarters is player 0's own, for example, and is found only
  // with myPlayer.
  const std::pair<const char*, bool> cases[] = {
      {R"({"needType": "ButtonClicked"})", true},
      {R"({"needType": "CheckGameState", "gameState": "Battle"})", true},
      {R"({"needType": "CheckGameState", "gameState": "Battle", "not": true})", false},
      {R"({"needType": "CheckBattleTime", "comparison": "LessOrEqual", "value": 2})", true},
      {R"({"needType": "CheckBattleTime", "comparison": "Greater", "value": 2})", false},
      {R"({"needType": "VictoryPoints", "comparison": "Less", "value": 1000})", true},
      {R"({"needType": "PlayerTier", "comparison": "Less", "value": 1})", false},
      {R"({"needType": "CheckChance", "comparison": "Less", "value": 100})", true},
      {R"({"needType": "SupplyPointsDiff", "value": -4})", true},  // his own against all others'
      {R"({"needType": "AvailableBuilding", "constructionType": "Headquarters", "myPlayer": true})", true},
      {R"({"needType": "AvailableBuilding", "constructionType": "Headquarters"})", false},
      {R"({"needType": "AvailableBuilding", "constructionType": "HQFortification", "count": 1})", true},
      {R"({"needType": "AvailableBuilding", "constructionType": "HQFortification", "count": 2})", false},
      {R"({"needType": "AvailableUnits", "unitData": "Units/Soldier", "count": 3})", true},
      {R"({"needType": "AvailableUnits", "unitData": "Units/Tank", "count": 3})", false},
      {R"({"needType": "AvailableSquadsOfType", "unitType": "Infantry", "myPlayer": true, "count": 1})", true},
      {R"({"needType": "AvailableSquadsOfType", "unitType": "Infantry", "count": 1})", true},
      {R"({"needType": "AvailableSquadsOfType", "count": 1})", false},
      {R"({"needType": "CapturePointsState", "points": ["enemyA"], "state": "Captured", "count": 1})", false},
      {R"({"needType": "CapturePointsState", "points": ["myA"], "state": "Captured", "count": 1})", true},
      {R"({"needType": "PointStateChanged", "pointId": "myA", "state": "Captured"})", true},
      {R"({"needType": "PointStateChanged", "pointId": "myA", "state": "EnemyCaptured"})", false},
      {R"({"needType": "PointStateChanged", "pointId": "myB", "state": "Captured"})", false},
      {R"({"needType": "SquadCreated", "metaConnector": {"id": "rifles"}, "value": 2})", true},
      {R"({"needType": "SquadCreated", "metaConnector": {"id": "tank"}, "value": 2})", false},
      {R"({"needType": "SquadCreated", "metaConnector": {"id": "None"}, "unitType": "Infantry", "myPlayer": true,
           "value": 4})",
       true},
      {R"({"needType": "FirstBloodAchieved"})", true},
      {R"({"needType": "FirstBloodAchieved", "nation": "USA"})", false},
      {R"({"needType": "FirstBloodAchieved", "myPlayer": true})", false},
      {R"({"needType": "SkillActivated", "nation": "Germany", "value": 2})", true},
      {R"({"needType": "SkillActivated", "nation": "Germany", "value": 2, "stringValue": "admiral"})", false},
      {R"({"needType": "SkillActivated", "nation": "Germany", "myPlayer": true, "stringValue": "general"})", true},
      {R"({"needType": "SkillActivated", "myPlayer": true})", false},
      {R"({"needType": "HealthChanged", "entityType": "Building", "myPlayer": true, "value": 100})", true},
      {R"({"needType": "HealthChanged", "entityType": "Building", "myPlayer": true, "value": 99})", false},
      {R"({"needType": "HealthChanged", "unitType": "Infantry", "value": 25})", true},
      {R"({"needType": "HealthChanged", "unitType": "Infantry", "myPlayer": true, "value": 25})", false},
      {R"({"needType": "HealthChanged", "metaConnector": {"id": "rifles"}, "value": 25})", true},
      {R"({"needType": "HealthChanged", "metaConnector": {"id": "tank"}, "value": 25})", false},
  };
  for (const auto& [json, holds] : cases)
    EXPECT_EQ(CheckNeed(battle.frame, FromJson<Need>(json), PlayerRef(0)), holds) << json;

  // Takes one need that fails and one that holds from the table by their positions. A case
  // inserted before them would silently change what is checked here.
  const Need mixed[] = {FromJson<Need>(cases[2].first), FromJson<Need>(cases[1].first)};
  EXPECT_TRUE(CheckNeed(frame, mixed, NeedMode::Any, PlayerRef(0)));
  EXPECT_FALSE(CheckNeed(frame, mixed, NeedMode::All, PlayerRef(0)));
  // An empty list holds even in the mode Any, unlike std::any_of, so something without conditions
  // is always open.
  EXPECT_TRUE(CheckNeed(frame, {}, NeedMode::Any, PlayerRef(0)));
  // A combination that no rule covers throws instead of answering false, so a mistake in the data
  // can't pass for a need not yet met.
  EXPECT_THROW(CheckNeed(battle.frame, FromJson<Need>(R"({"needType": "SquadCreated", "tier": 2})"), PlayerRef(0)),
               NotImplementedException);
}

TEST(ChecksumTest, DifferencesAreLogged) {
  const auto dispatcher = New<EventDispatcher>();
  const auto comparison = CompareChecksums(*dispatcher);
  // Declared before the session, whose log writes into it, so that it outlives the session.
  std::vector<std::string> errors;
  Session session(TestRules(), std::make_shared<LocalInputSource>(BattleStart{1, ToBytes(MakeConfig())}), dispatcher,
                  {.localPlayers = {PlayerRef(0)}, .log = [&](Severity severity, const std::string& text) {
                     if (severity == Severity::Error) errors.push_back(text);
                   }});
  const auto run = [&](int ticks) {
    // Slightly longer than a tick of 50 milliseconds, so that each update has time enough for at
    // least one.
    for (int i = 0; i < ticks; ++i) session.Update(std::chrono::milliseconds(51));
  };
  // Goes past tick 60, so that the session has a checksum for it to compare with.
  run(61);
  ChecksumBroadcastCommand command;
  command.FrameNumber = 60;
  // The session's own value first: equal checksums must log nothing. Raised by one below, the same
  // report must be logged with the player and the tick.
  command.Checksum = *session.ChecksumAt(60);
  session.SendCommand(PlayerRef(0), command);
  // Gives the command time to pass through the input source and reach the comparison.
  run(2);
  EXPECT_TRUE(errors.empty());
  ++command.Checksum;
  session.SendCommand(PlayerRef(0), command);
  run(2);
  EXPECT_THAT(errors, ElementsAre(HasSubstr("Player 0 has another frame at tick 60")));
}

}  // namespace
}  // namespace game::simulation
