#include <gmock/gmock.h>

#include "platform/core/json.h"
#include "platform/lockstep/navigation/navigation_system.h"
#include "platform/lockstep/session.h"
#include "platform/lockstep/transform.h"
#include "simulation/combat/building_systems.h"
#include "simulation/combat/damageable.h"
#include "simulation/combat/events.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/events.h"
#include "simulation/economy/player_state.h"
#include "simulation/economy/victory_points_systems.h"
#include "simulation/flow/avatars.h"
#include "simulation/flow/checksums.h"
#include "simulation/flow/events.h"
#include "simulation/flow/statistics.h"
#include "simulation/flow/teams.h"
#include "simulation/flow/victory_points.h"
#include "simulation/model/markers.h"
#include "simulation/scenario/need_checker.h"
#include "simulation/scenario/tags.h"
#include "simulation/scenario/trigger_events.h"
#include "simulation/squads/recruitment.h"
#include "simulation/squads/squad.h"
#include "simulation/test_battle.h"

namespace game::simulation {
namespace {

using test::MakeConfig;
using test::MakePlayer;
using ::testing::Contains;
using ::testing::ElementsAre;
using ::testing::HasSubstr;

const std::shared_ptr<const BattleRules>& TestRules() {
  static const auto rules = std::make_shared<const BattleRules>(test::LoadAssets());
  return rules;
}

class Battle {
 public:
  explicit Battle(const RuntimeConfig& config = MakeConfig(), std::int32_t playerCount = 2)
      : _simulation(TestRules(), {playerCount, ToBytes(config)},
                    [this](Severity severity, const std::string& text) {
                      if (severity == Severity::Error) errors.push_back(text);
                    }),
        frame(_simulation) {
    Advance();
  }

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
  void Send(std::int32_t player, const Command& command) {
    Advance({{.player = PlayerRef(player), .bytes = TestRules()->commands.Write(command)}});
  }
  // The players join the teams in turn.
  void Join() {
    std::vector<Input> inputs;
    for (std::int32_t i = 0; i < frame.PlayerCount(); ++i)
      inputs.push_back(test::PlayerDataOf(i, MakePlayer(static_cast<std::uint8_t>(i % 2 + 1))));
    Advance(inputs);
  }
  Globals& State() { return frame.Globals<Globals>(); }
  // The events of this class since the last tick began.
  template <class E>
  int Count() {
    int count = 0;
    _simulation.ForEachEvent([&](const FrameEvent& event) { count += As<E>(event) != nullptr; });
    return count;
  }

 private:
  template <class E>
  static const E* As(const FrameEvent& event) {
    return TestRules()->events.TypeOf(event.id) == Type::Of<E>() ? &static_cast<const E&>(event) : nullptr;
  }

  Simulation _simulation;

 public:
  Frame frame;
  std::vector<std::string> errors;
  std::vector<std::string> course;  // states, and whoever lost or gave up
};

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
         auto& team = *TryGetTeam(battle.frame, 1);
         team.state.victoryPoints = FP::kEpsilon;
         AutoDeductVictoryPoints(battle.frame, team);
         battle.Advance();  // an end outside a tick is told by nobody
       },
       {}},
      {"lost buildings",
       2,
       [](Battle& battle) {
         battle.frame.Get<Damageable>(TryGetTeam(battle.frame, 2)->state.headquartersRef)->health = 0;
         battle.Advance();
       },
       {"2 LostBuildings", "Ending"}},
      {"surrender", 2, [](Battle& battle) { battle.Send(0, SurrenderCommand()); }, {"1 Surrender", "Ending"}},
      {"surrender of two",
       4,
       [](Battle& battle) {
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
    battle.Advance({test::PlayerDataOf(1, MakePlayer(2))});
    EXPECT_EQ(battle.State().gameState, GameState::Ready);
    battle.Join();
    battle.Advance();
    EXPECT_EQ(battle.State().gameStartFrame, 3);
    EXPECT_EQ(battle.State().timestampSeconds, battle.frame.DeltaTime());
    battle.Send(1, StopGameCommand());
    EXPECT_EQ(battle.State().gameState, GameState::Battle);

    battle.course.clear();
    lose(battle);
    const auto time = battle.State().timestampSeconds;
    battle.Advance();
    EXPECT_EQ(battle.State().gameState, GameState::Ending);
    EXPECT_EQ(battle.State().timestampSeconds, time);
    EXPECT_EQ(battle.course, end);
    battle.Send(1, StopGameCommand());
    EXPECT_EQ(battle.State().gameState, GameState::Stopped);
    EXPECT_TRUE(battle.frame.Entities().empty());
    EXPECT_TRUE(battle.errors.empty()) << battle.errors[0];
  }
}

TEST(BattleTest, PlayersTakeTheirPlaces) {
  Battle battle(MakeConfig(), 4);
  battle.Join();
  auto& frame = battle.frame;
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
  EXPECT_EQ(battle.State().teams[0].state.victoryPoints, 505);
  EXPECT_FALSE(battle.frame.IsEnabled(*battle.frame.FindSystem<VictoryPointsSystem>()));
  EXPECT_TRUE(battle.frame.IsEnabled(*battle.frame.FindSystem<RecruitmentSystem>()));
  EXPECT_FALSE(battle.frame.Singleton<VictoryPointsDebiting>());
}

TEST(BattleModifiersTest, ModesReplaceWhatIsThere) {
  GlobalBattleModifiers modifiers{
      {{NumericModifierKey::GlobalSpreadModifier, 1, 1}, {NumericModifierKey::InitialVictoryPoints, 2, 1}}, {}};
  modifiers.Merge(
      {{{NumericModifierKey::CapturePointSpeed, 3, 1}, {NumericModifierKey::GlobalSpreadModifier, 4, 0.5_fp}},
       {{FlagModifierKey::DisableVictoryPoints, false}}});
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
    team.state.victoryPoints = 1 + 10 * battle.frame.DeltaTime();
    VictoryPointsChange(battle.frame, team);
    EXPECT_EQ(team.state.victoryPoints, expected);
  }
}

// --- What players send

// The shortest record of zeros that is a command of this number.
std::unique_ptr<Command> EmptyCommand(std::uint8_t number) {
  std::vector<std::uint8_t> bytes{number, 0};
  while (true) {
    if (auto command = TestRules()->commands.Read(bytes)) return command;
    if (bytes.size() > 100) return nullptr;
    bytes.push_back(0);
  }
}

TEST(CommandTest, HaveTheirNumbersAndStates) {
  const auto names = [](std::initializer_list<int> numbers) {
    std::vector<std::string> all;
    for (const auto number : numbers) {
      const auto made = EmptyCommand(static_cast<std::uint8_t>(number));
      const auto& command = *made;
      all.push_back(game::detail::SimpleNameFrom(game::detail::RawNameOf(typeid(command))));
    }
    return all;
  };
  EXPECT_THAT(names({14, 20, 40}), ElementsAre("SurrenderCommand", "StopGameCommand", "ChecksumBroadcastCommand"));
  EXPECT_EQ(EmptyCommand(41), nullptr);

  for (const bool isScripted : {false, true}) {
    auto config = MakeConfig();
    config.isNewTutorial = isScripted;
    Battle battle(config);
    battle.Join();
    std::vector<int> refused;
    for (int number = 3; number <= 40; ++number)
      if (!dynamic_cast<IExecutableCommand&>(*EmptyCommand(static_cast<std::uint8_t>(number))).CanExecute(battle.frame))
        refused.push_back(number);
    if (isScripted)
      EXPECT_THAT(refused, ElementsAre(20)) << "the battle isn't over";
    else
      EXPECT_THAT(refused, ElementsAre(16, 17, 19, 20, 23, 24, 25, 26, 27, 28, 29, 30, 31, 32, 33))
          << "players could decide the battle";
  }
}

TEST(PlayerDataTest, TravelsWhole) {
  auto sent = MakePlayer(2);
  sent.buildingCards.resize(2);
  RuntimePlayer received;
  FromBytes(ToBytes(sent), received);
  EXPECT_TRUE(EqualFields(sent, received));
  EXPECT_EQ(received.cards[0].skinIdHash, 2);
  EXPECT_EQ(received.ToString(), "RuntimePlayer(id: player-2, name: Åsa, rating: 0)");
}

TEST(PlayerDataTest, IsRefusedWhenItCantBeRight) {
  const auto bytes = ToBytes(MakePlayer(1));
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
         auto all = bytes;
         all.push_back(0);
         return all;
       }()},
  };
  for (std::size_t length = 1; length < bytes.size(); length += 7)
    cases.emplace_back("its first " + std::to_string(length),
                       std::vector(bytes.begin(), bytes.begin() + static_cast<std::ptrdiff_t>(length)));
  // The number of modifiers stands behind two texts and five numbers.
  auto huge = bytes;
  for (std::size_t i = 0; i < 4; ++i) huge[(2 * 17 + 8 * (8 + 4) + 3 * 32 + 2 * 64) / 8 + 1 + i] = 0xFF;
  cases.emplace_back("a huge list", huge);

  Battle battle;
  battle.Join();
  const auto* const before = battle.frame.PlayerData<RuntimePlayer>(PlayerRef(0));
  for (const auto& [name, data] : cases) {
    battle.errors.clear();
    battle.Advance({{.player = PlayerRef(0), .kind = InputKind::PlayerData, .bytes = data}});
    EXPECT_THAT(battle.errors, ElementsAre(HasSubstr("FormatException"))) << name;
    EXPECT_EQ(battle.frame.PlayerData<RuntimePlayer>(PlayerRef(0)), before) << name;
  }

  auto config = MakeConfig();
  config.teamCount = 3;
  EXPECT_THROW(Battle{config}, FormatException);
  EXPECT_THROW(Battle(MakeConfig(), 5), ArgumentOutOfRangeException);
}

// --- Scenarios and conditions

TEST(ScenarioTest, BringsInSquadsAndProps) {
  auto config = MakeConfig();
  config.isNewTutorial = true;
  Battle battle(config);
  battle.Join();
  auto& frame = battle.frame;
  ActivateUnitSpawnPointCommand spawn;
  spawn.Tag = "guards";
  battle.Send(0, spawn);
  EntityRef guards;
  for (const auto [entity, squad, tag] : frame.Filter<Squad, TutorialStringTag>()) guards = entity;
  ASSERT_TRUE(guards);
  EXPECT_EQ(frame.Get<PlayerComponent>(guards)->value, PlayerRef(1)) << "the place is for enemies";

  ActivateDetectionPropsSpawnPointCommand props;
  props.Tag = "tower";
  battle.Send(0, props);
  int count = 0;
  for (const auto [entity, prop, team] : frame.Filter<PropsForDetection, TeamComponent>()) count += team.index == 1;
  EXPECT_EQ(count, 2);

  AttackUnitWithTag attack;
  attack.Tag = "guards";
  attack.EnemyTag = "nobody";
  battle.Send(0, attack);
  EXPECT_THAT(battle.errors, ElementsAre("The enemy unit with tag nobody was not found"));

  SetScoresCommand scores;
  scores.TeamIndex = 2;
  battle.Send(0, scores);
  EXPECT_THAT(battle.course, Contains("2 OutOfPoints"));
}

TEST(ScenarioTest, PropsFallOnceAndOpenTheWay) {
  Battle battle;
  const auto& navigation = NavigationSystem::Of(battle.frame);
  const auto closed = navigation.OpenRegions(battle.frame);
  for (int i = 0; i < 2; ++i) TrySendPropDamagedEvent(battle.frame, {.staticCollider = 0}, EntityRef(), EntityRef());
  EXPECT_EQ(battle.Count<EventOnHitProp>(), 1);
  EXPECT_FALSE(navigation.OpenRegions(battle.frame) == closed);
}

TEST(BattleTest, SquadsWithALifetimeGo) {
  Battle battle;
  battle.Join();
  const auto squad = InstantiateUnitSquad(battle.frame, {AssetIdOf("Squads/Rifles")}, {.player = PlayerRef(0)});
  battle.frame.Set(squad, AutoDestructable{.LifetimeSeconds = 2});
  for (int i = 0; i < 39; ++i) battle.Advance();
  EXPECT_TRUE(battle.frame.IsValid(squad));
  battle.Advance();
  EXPECT_FALSE(battle.frame.IsValid(squad));
}

TEST(NeedTest, HoldsOrNot) {
  Battle battle;
  battle.Join();
  for (int i = 0; i < 50; ++i) battle.Advance();
  const std::pair<const char*, bool> cases[] = {
      {R"({"needType": "ButtonClicked"})", true},
      {R"({"needType": "CheckGameState", "gameState": "Battle"})", true},
      {R"({"needType": "CheckGameState", "gameState": "Battle", "not": true})", false},
      {R"({"needType": "CheckBattleTime", "comparison": "LessOrEqual", "value": 2})", true},
      {R"({"needType": "CheckBattleTime", "comparison": "Greater", "value": 2})", false},
      {R"({"needType": "VictoryPoints", "comparison": "Less", "value": 1000})", true},
      {R"({"needType": "PlayerTier", "comparison": "Less", "value": 1})", false},
      {R"({"needType": "CheckChance", "comparison": "Less", "value": 100})", true},
      {R"({"needType": "SupplyPointsDiff", "value": 0})", true},
      {R"({"needType": "AvailableBuilding", "constructionType": "Headquarters", "myPlayer": true})", true},
      {R"({"needType": "AvailableBuilding", "constructionType": "Infrastructure", "myPlayer": true})", false},
      {R"({"needType": "AvailableSquadsOfType", "unitType": "Infantry", "myPlayer": true, "count": 1})", true},
      {R"({"needType": "AvailableSquadsOfType", "unitType": "Infantry", "count": 1})", false},
      {R"({"needType": "CapturePointsState", "points": ["enemyA"], "count": 2})", false},
      {R"({"needType": "CapturePointsState", "points": ["myA"], "count": 2})", true},
      {R"({"needType": "PointStateChanged", "pointId": "myA"})", false},
      {R"({"needType": "SquadCreated", "metaConnector": {"id": "rifles"}, "myPlayer": true, "value": 1})", true},
      {R"({"needType": "SquadCreated", "metaConnector": {"id": "tank"}, "value": 1})", false},
      {R"({"needType": "FirstBloodAchieved"})", false},
      {R"({"needType": "SkillActivated", "nation": "Germany", "myPlayer": true, "stringValue": "general"})", true},
      {R"({"needType": "SkillActivated", "myPlayer": true})", false},
      {R"({"needType": "HealthChanged", "entityType": "Building", "myPlayer": true, "value": 100})", true},
      {R"({"needType": "HealthChanged", "entityType": "Building", "myPlayer": true, "value": 99})", false},
  };
  for (const auto& [json, holds] : cases)
    EXPECT_EQ(CheckNeed(battle.frame, FromJson<Need>(json), PlayerRef(0)), holds) << json;

  EXPECT_TRUE(CheckNeed(battle.frame, {}, NeedMode::Any, PlayerRef(0)));
  EXPECT_THROW(CheckNeed(battle.frame, FromJson<Need>(R"({"needType": "SquadCreated", "tier": 2})"), PlayerRef(0)),
               NotImplementedException);
}

TEST(ChecksumTest, DifferencesAreLogged) {
  const auto dispatcher = New<EventDispatcher>();
  const auto comparison = CompareChecksums(*dispatcher);
  std::vector<std::string> errors;
  Session session(TestRules(), std::make_shared<LocalInputSource>(BattleStart{1, ToBytes(MakeConfig())}), dispatcher,
                  {.localPlayers = {PlayerRef(0)}, .log = [&](Severity severity, const std::string& text) {
                     if (severity == Severity::Error) errors.push_back(text);
                   }});
  const auto run = [&](int ticks) {
    for (int i = 0; i < ticks; ++i) session.Update(std::chrono::milliseconds(51));
  };
  run(61);
  ChecksumBroadcastCommand command;
  command.FrameNumber = 60;
  command.Checksum = *session.ChecksumAt(60);
  session.SendCommand(PlayerRef(0), command);
  run(2);
  EXPECT_TRUE(errors.empty());
  ++command.Checksum;
  session.SendCommand(PlayerRef(0), command);
  run(2);
  EXPECT_THAT(errors, ElementsAre(HasSubstr("Player 0 has another frame at tick 60")));
}

}  // namespace
}  // namespace game::simulation
