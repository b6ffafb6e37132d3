#include <gmock/gmock.h>

#include "simulation/behaviour/unit_ai.h"
#include "simulation/bot/bot.h"
#include "simulation/bot/bot_helper.h"
#include "simulation/bot/building_order.h"
#include "simulation/bot/influence_map.h"
#include "simulation/bot/troops.h"
#include "simulation/buffs/buff_list.h"
#include "simulation/combat/building_systems.h"
#include "simulation/combat/damageable.h"
#include "simulation/combat/damager.h"
#include "simulation/covers/cover.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/test_field.h"
#include "simulation/flow/commands.h"
#include "simulation/flow/signals.h"
#include "simulation/movement/squads_group.h"
#include "simulation/skills/events.h"
#include "simulation/squads/squad_orders.h"
#include "simulation/squads/unit.h"

namespace game::simulation {
namespace {

using test::Field;
using test::FieldConfig;
using ::testing::ElementsAre;

const std::shared_ptr<const BattleRules>& Rules() {
  static const auto rules = [] {
    const auto assets = test::LoadField();
    const std::pair<const char*, const char*> all[] = {
        {"Field/Mind", R"({"type": "AIPData", "personalities": [
            {"needsAnd": [{"needType": "PlayerTier", "value": 9}], "strategicPointStrategicValue": 1},
            {"resourceGeneratorStrategicValueMultiplier": 1000, "strategicPointStrategicValue": 10,
             "damagerStrategicValue": 0, "minMatchingForceRatio": 1,
             "offensiveDefensivePercentInRegionDiffToOccupy": 1}]})"},
        {"Field/Order", R"({"type": "BuildingOrderData", "buildingsOrder": [
            {"unitType": "Infantry"}, {"unitType": "Infantry"}, {"unitType": "Infantry"}, {"unitType": "Infantry"},
            {"buildingType": "Fortification", "buildingEntityCount": 1, "selfDelay": 20}]})"},
        {"Field/Points", R"({"type": "CapturePointsOrderData", "pointsOrder": [
            {"pointId": "myB", "state": "Captured", "squadsInfo": [{"squadAsset": "Field/Takers", "amount": 1}]},
            {"pointId": "myB", "state": "Neutral", "squadsInfo": [{"squadAsset": "Field/Takers", "amount": 2}]}]})"},
        {"Field/Task", R"({"type": "BotSquadTaskData", "position": [20, 0, 20], "rotation": [0, 0, 1]})"},
        {"Field/Scenery", R"({"type": "SceneryTroopsAllocationData", "troopsInfo": [
            {"id": {"id": "rifles"}, "amount": 3, "task": "Field/Task"}]})"},
        {"Field/Sceneries", R"({"type": "SceneriesTroopsAllocationData", "sceneries": ["Field/Scenery"]})"},
    };
    for (const auto& [path, json] : all) assets->Load(path, json);
    return std::make_shared<const BattleRules>(assets);
  }();
  return rules;
}

RuntimeConfig Config() {
  auto config = FieldConfig();
  config.mapSize = 150;
  return config;
}

// The first player is a bot, who does only what his components make him do.
class BotTest : public ::testing::Test {
 protected:
  BotTest() {
    frame.Set(bot, PlayerComponent{PlayerRef(0)});
    frame.Set(bot, Bot{.aipData = {AssetIdOf("Field/Mind")}, .damageScale = 1, .healthScale = 1, .isBot = true});
  }

  // Up to the end of the next tick whose number can be divided by the period.
  void RunTo(std::int32_t period, std::int32_t ticksBefore = 0) {
    do field.Advance();
    while ((frame.Number() + ticksBefore) % period != 0);
  }
  const AITask& TaskOf(EntityRef squad) {
    static const AITask kNone;
    const auto* const ai = frame.Get<UnitAI>(squad);
    return ai ? ai->task : kNone;
  }
  void DestroyAllSquads() {
    for (const auto squad : field.All<Squad>()) Disband(frame, squad);
    field.Advance();
  }

  Field field{Config(), 2, Rules()};
  Frame& frame = field.frame;
  const EntityRef bot = frame.Create();
};

TEST(BotActivationTest, BotsPlayForThoseWhoAreGone) {
  Field field(Config(), 4, Rules());
  const auto& frame = field.frame;
  const auto state = [&] {
    const auto* const bot = frame.Get<Bot>(TryGetBotRef(frame, PlayerRef(1)));
    return !bot ? "none" : bot->isBot ? "plays" : "waits";
  };
  const auto connection = [](InputKind kind) { return std::vector<Input>{{.player = PlayerRef(1), .kind = kind}}; };
  const struct {
    std::vector<Input> inputs;
    FP seconds;
    const char* state;
  } steps[] = {
      {connection(InputKind::Connected), 1, "none"},      {connection(InputKind::Disconnected), 1, "waits"},
      {connection(InputKind::Connected), 3, "none"},      {connection(InputKind::Disconnected), 2.1_fp, "plays"},
      {connection(InputKind::Connected), 0.1_fp, "none"},
  };
  for (const auto& [inputs, seconds, expected] : steps) {
    field.Advance(inputs);
    field.Run(seconds);
    EXPECT_STREQ(state(), expected);
  }
  field.Send(1, SurrenderCommand());
  EXPECT_STREQ(state(), "waits");
  field.Advance(connection(InputKind::Disconnected));
  field.Run(1.9_fp);
  EXPECT_STREQ(state(), "plays") << "it didn't begin to wait again";
}

TEST_F(BotTest, SeesTheMapAsRegions) {
  const struct {
    FPVector3 position;
    std::int32_t region;
  } places[] = {{{75, 0, 75}, 0}, {{0, 9, 0}, 112}, {{-74, 0, 75}, 14}, {{-80, 0, 75}, 15}, {{70, 0, -74}, 210}};
  for (const auto& [position, region] : places) EXPECT_EQ(FromPositionToArrayIndex(frame, position), region);
  EXPECT_EQ(FromRegionIndexToPosition(frame, 0), FPVector3(70, 16, 70));
  EXPECT_EQ(FromRegionIndexToPosition(frame, 224), FPVector3(-70, 16, -70));

  DestroyAllSquads();
  frame.Set(bot, InfluenceMap{});
  frame.Set(bot, ScheduledDefensiveMap{});
  for (std::int32_t player = 0; player < 2; ++player) {
    const auto gun = frame.Create();
    frame.Set(gun, PlayerComponent{PlayerRef(player)});
    frame.Set(gun, Transform3D{.position = {player * 30, 0, 0}});
    frame.Set(gun, Unit{});
    frame.Set(gun, Damager{});
    frame.Set(gun, Damageable{});
    frame.Get<Damageable>(gun)->health = 5000;
  }
  RunTo(100);
  RunTo(100, 94);
  const auto& map = *frame.Get<InfluenceMap>(bot);
  const auto& squads = *frame.Get<ScheduledDefensiveMap>(bot);
  // The bot's gun stands in region 112, the enemy's three columns away.
  const struct {
    const char* name;
    const InfluenceGrid& grid;
    std::array<FP, 6> values;
  } grids[] = {
      {"strategic", map.strategicValueMap, {1000, 0, 0, 10, 0, 0}},
      {"offensive", map.offensiveMap, {0, 0, 127.5_fp, 255, 127.5_fp, 0}},
      {"defensive", map.defensiveMap, {255, 127.5_fp, 0, 0, 0, 0}},
      {"squads' offensive", squads.squadOffensiveMap, {0, 0, 127.5_fp, 255, 127.5_fp, 0}},
      {"squads' defensive", squads.squadDefensiveMap, {255, 127.5_fp, 0, 0, 0, 0}},
  };
  for (const auto& [name, grid, values] : grids)
    for (std::int32_t i = 0; i < 6; ++i)
      EXPECT_EQ(ValueAt(grid, 112 - i), values[static_cast<std::size_t>(i)]) << name << ", column " << i;
}

TEST_F(BotTest, RecruitsAndBuildsByItsOrder) {
  field.Spawn(0, test::kPoint);
  frame.Set(bot, EntityBuildingManager{.buildingOrderData = {AssetIdOf("Field/Order")}, .updateRate = 1});
  const auto countSquads = [&] {
    int count = 0;
    for (const auto [entity, squad, owner] : frame.Filter<Squad, PlayerComponent>())
      count += squad.isAlive && owner.value == PlayerRef(0);
    return count;
  };
  const auto before = countSquads();
  field.StateOf(0).supply = 0;
  field.Run(1);
  EXPECT_EQ(countSquads(), before) << "too poor";
  field.StateOf(0).supply = 1000;
  field.Run(1.1_fp);
  EXPECT_TRUE(field.StateOf(0).tierUpgrading || field.StateOf(0).tier == 2) << "a better economy comes first";
  EXPECT_EQ(countSquads(), before);
  field.Run(20);
  EXPECT_EQ(countSquads(), 4);

  const auto* const site = frame.Get<ConstructionPoint>(field.Find<ConstructionPoint>({12, 0, 0}));
  ASSERT_TRUE(frame.IsValid(site->construction));
  DestroyBuilding(frame, site->construction);
  field.StateOf(0).supply = 1000;
  field.Run(18);
  EXPECT_FALSE(frame.IsValid(site->construction)) << "not at once again";
  field.Run(4);
  EXPECT_TRUE(frame.IsValid(site->construction));
  EXPECT_EQ(field.errors, "");
}

TEST_F(BotTest, SendsFreeSquadsWhereItIsWorthMost) {
  DestroyAllSquads();
  frame.Set(bot, InfluenceMap{});
  frame.Set(bot, ScheduledDefensiveMap{});
  const EntityRef squads[] = {field.Spawn(0, test::kAside), field.Spawn(0, test::kAside), field.Spawn(0, test::kAside)};
  BeginTask(frame, squads[0])->type = AITaskType::HoldPosition;
  RunTo(100);
  RunTo(110);
  EXPECT_EQ(TaskOf(squads[0]).type, AITaskType::HoldPosition);
  for (const auto squad : {squads[1], squads[2]}) {
    EXPECT_EQ(TaskOf(squad).type, AITaskType::HoldRegion);
    EXPECT_EQ(TaskOf(squad).value, 112);
    EXPECT_LT(Distance(frame.Get<Squad>(squad)->activeCommandPosition, test::kPoint), 10);
  }
}

TEST_F(BotTest, FollowsTheListOfPoints) {
  DestroyAllSquads();
  const auto point = field.Find<CapturePoint>(test::kPoint);
  const EntityRef squads[] = {field.Spawn(0, test::kAside), field.Spawn(0, test::kAside), field.Spawn(0, test::kAside)};
  frame.Set(bot, CapturePointsManager{.pointsOrderData = {AssetIdOf("Field/Points")}});
  field.Advance();
  EXPECT_EQ(TaskOf(squads[0]).type, AITaskType::None) << "a point that no buff can protect is none for bots";
  frame.Set(point, BuffList{});
  field.Run(1);
  for (const auto squad : {squads[0], squads[1]}) {
    EXPECT_EQ(TaskOf(squad).type, AITaskType::CapturePoint);
    EXPECT_EQ(TaskOf(squad).target, point);
  }
  EXPECT_EQ(TaskOf(squads[2]).type, AITaskType::None) << "the others are on their way";

  const auto other = field.Find<CapturePoint>(test::kStrategicPoint);
  frame.Get<PlayerComponent>(other)->value = PlayerRef(1);
  frame.Get<CapturePoint>(other)->state = CaptureState::Captured;
  field.Advance();
  EXPECT_EQ(TaskOf(squads[2]).target, other) << "who is left attacks";
}

TEST_F(BotTest, DeploysSquadsByTheScript) {
  DestroyAllSquads();
  frame.Set(bot, SceneryTroopsAllocation{.info = {AssetIdOf("Field/Sceneries")}});
  std::vector squads{field.Spawn(0, test::kAside), field.Spawn(0, test::kAside)};
  RunTo(50);
  EXPECT_EQ(TaskOf(squads[0]).type, AITaskType::None) << "there are too few";
  squads.push_back(field.Spawn(0, test::kAside));
  RunTo(50);
  for (const auto squad : squads) {
    EXPECT_EQ(TaskOf(squad).type, AITaskType::HoldPosition);
    EXPECT_EQ(TaskOf(squad).taskData.id, AssetIdOf("Field/Task"));
    EXPECT_LT(Distance(frame.Get<Squad>(squad)->activeCommandPosition, {20, 0, 20}), 3);
  }
}

TEST_F(BotTest, SavesSquads) {
  frame.Get<Bot>(bot)->retreatSettings = {30, 30};
  frame.Set(bot, InfluenceMap{});
  const auto healthy = field.Spawn(0, test::kAside);
  const auto weak = field.Spawn(0, test::kAside);
  const auto house = frame.Create();
  frame.Set(house, PlayerComponent{});
  frame.Set(house, Transform3D{.position = test::kAside});
  frame.Set(house, Cover{.squadCapacity = 1});
  const auto threaten = [&](FP offensive) {
    RunTo(150, 1);
    auto& map = *frame.Get<InfluenceMap>(bot);
    map.offensiveMap.fill(offensive);
    map.defensiveMap.fill(10);
    for (const auto unit : frame.Resolve(frame.Get<Squad>(weak)->units)) frame.Get<Damageable>(unit)->health = 20;
    field.Advance();
  };
  threaten(19);
  EXPECT_EQ(frame.Get<Squad>(weak)->activeCommand, UnitCommand::Retreat);
  EXPECT_NE(frame.Get<Squad>(healthy)->activeCommand, UnitCommand::Retreat);
  const auto countInHouses = [&] {
    int count = 0;
    for (const auto [entity, ai] : frame.Filter<UnitAI>()) count += ai.task.type == AITaskType::OccupyHouse;
    return count;
  };
  EXPECT_EQ(countInHouses(), 0);
  threaten(20);
  EXPECT_EQ(countInHouses(), 1) << "one at a time";
  threaten(19);
  EXPECT_EQ(countInHouses(), 0);
}

TEST_F(BotTest, AimsSkills) {
  DestroyAllSquads();
  const PlayerRef me(0);
  const auto own = field.Spawn(0, test::kAside);
  const EntityRef enemies[] = {field.Spawn(1, {30, 1, 30}), field.Spawn(1, {20, 1, 30}), field.Spawn(1, {10, 1, 30})};
  field.Run(1);

  BattlingPlayerSquadsVariant inBattle;
  inBattle.squadsInBattlePercentage = 0.1_fp;
  inBattle.lastFireTimeBattleDetectionSeconds = 2;
  EXPECT_FALSE(inBattle.FindTarget(frame, me));
  frame.Get<Squad>(own)->lastFireTime = frame.GameTime() - 1;
  EXPECT_EQ(inBattle.FindTarget(frame, me), SkillInput());

  const OneCapturePointAttackVariant atPoint;
  EXPECT_FALSE(atPoint.FindTarget(frame, me));
  frame.Set(own, AtTheCapturePoint{field.Find<CapturePoint>(test::kPoint)});
  frame.Set(enemies[0], AtTheCapturePoint{field.Find<CapturePoint>(test::kPoint)});
  frame.Set(enemies[1], AtTheCapturePoint{field.Find<CapturePoint>(test::kStrategicPoint)});
  frame.Get<Squad>(enemies[0])->health -= 10;
  EXPECT_EQ(atPoint.FindTarget(frame, me)->position, test::kStrategicPoint) << "of as many, the healthier ones";
  frame.Set(enemies[2], AtTheCapturePoint{field.Find<CapturePoint>(test::kPoint)});
  EXPECT_EQ(atPoint.FindTarget(frame, me)->position, test::kPoint);

  TargetedLowHealthIdlingEnemySquadVariant atWeak;
  atWeak.squadHealthThreshold = 0.5_fp;
  atWeak.idlingTimeSeconds = 0.5_fp;
  EXPECT_FALSE(atWeak.FindTarget(frame, me));
  for (const auto enemy : enemies) frame.Set(enemy, SquadMovementIdlingTime{.seconds = 1});
  for (const auto i : {1, 2}) frame.Get<Squad>(enemies[i])->health = 20 * i;
  EXPECT_EQ(atWeak.FindTarget(frame, me)->position, frame.Get<Transform3D>(enemies[1])->position);
  frame.Get<SquadMovementIdlingTime>(enemies[1])->seconds = 0;
  EXPECT_EQ(atWeak.FindTarget(frame, me)->position, frame.Get<Transform3D>(enemies[2])->position);
}

}  // namespace
}  // namespace game::simulation
