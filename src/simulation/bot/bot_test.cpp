/*
 * Tests when bots take over from players and how they spend, move, retreat and aim, by running
 * small simulated battles. The rules with their named test assets are built once and shared, while
 * each test has a battle of its own. BotTest adds a bot for player 0, and a test switches on the
 * behaviour it wants by setting the matching component on that bot. Then it advances to the tick
 * on which that behaviour is due and reads the components back. Because many systems work only on
 * certain ticks, the order of spawning, advancing and overwriting maps matters.
 */
#include <gmock/gmock.h>

#include <set>

#include "platform/core/json.h"
#include "simulation/behaviour/unit_ai.h"
#include "simulation/bot/bot.h"
#include "simulation/bot/bot_helper.h"
#include "simulation/bot/building_order.h"
#include "simulation/bot/building_order_choice.h"
#include "simulation/bot/building_order_systems.h"
#include "simulation/bot/commands.h"
#include "simulation/bot/influence_map.h"
#include "simulation/bot/troops_systems.h"
#include "simulation/buffs/buff_list.h"
#include "simulation/buildings/building_systems.h"
#include "simulation/combat/damageable.h"
#include "simulation/covers/cover.h"
#include "simulation/economy/capture_point.h"
#include "simulation/flow/commands.h"
#include "simulation/flow/globals.h"
#include "simulation/flow/signals.h"
#include "simulation/flow/statistics.h"
#include "simulation/model/markers.h"
#include "simulation/movement/squads_group.h"
#include "simulation/skills/events.h"
#include "simulation/squads/squad_evaluation.h"
#include "simulation/squads/squad_orders.h"
#include "simulation/squads/unit.h"
#include "simulation/testing/test_field.h"
#include "simulation/weapons/damager.h"

namespace game::simulation {
namespace {

using test::Field;
using test::FieldConfig;
using ::testing::ElementsAre;

// Loads the assets below on top of those of the test field, on first use, and hands the same
// constant rules to each battle. A test must therefore not count on changing an asset; it points
// its components to another one instead.
const std::shared_ptr<const BattleRules>& Rules() {
  static const auto rules = [] {
    const auto assets = test::LoadField();
    // An asset may name one further down, as Field/Variants does with Field/Order. Field/Mind has
    // two personalities on purpose: the first needs player tier 9, so the second applies, and a
    // strategic point is worth 10 instead of 1.
    const std::pair<const char*, const char*> all[] = {
        {"Field/Mind", R"({"type": "AIPData", "personalities": [
            {"needsAnd": [{"needType": "PlayerTier", "value": 9}], "strategicPointStrategicValue": 1},
            {"resourceGeneratorStrategicValueMultiplier": 1000, "strategicPointStrategicValue": 10,
             "damagerStrategicValue": 0, "minMatchingForceRatio": 1,
             "offensiveDefensivePercentInRegionDiffToOccupy": 1}]})"},
        {"Field/Wary", R"({"type": "AIPData", "personalities": [{"buildingStrategicValue": 7,
            "enemyCommandCenterOffensiveValue": 2000, "enemyCommandCenterRelaxationCycles": 2,
            "enemyCommandCenterRelaxationCoefficient": 0.5}]})"},
        {"Field/Picky", R"({"type": "AIPData", "personalities": [{"minMatchingForceRatio": 1, "threatPriority": 2,
            "defensivePriority": 3}]})"},
        {"Field/Strong", R"({"type": "EntityPrototype", "components": {"PlayerComponent": {},
            "Bot": {"buildingHealthScale": 2, "healthScale": 2}}})"},
        {"Field/Nobody", R"({"type": "EntityPrototype", "components": {"PlayerComponent": {}, "InfluenceMap": {}}})"},
        {"Field/Towers", R"({"type": "BuildingOrderData", "buildingsOrder": [
            {"buildingType": "Infrastructure", "buildingEntityCount": 2, "cheat": true, "delay": 2}]})"},
        {"Field/Ambitious", R"({"type": "BuildingOrderData", "cheatTier": true, "buildingsOrder": [
            {"unitType": "Infantry", "tier": 2}]})"},
        {"Field/Variants", R"({"type": "BuildingOrderVariantsConfig", "buildingOrderVariants": [
            {"conditions": [{"needType": "CheckBattleTime", "value": 2, "comparison": "GreaterOrEqual"}],
             "entries": [{"buildingOrderDataRef": "Bots/Order"}, {"buildingOrderDataRef": "Field/Ambitious"}]},
            {"conditions": [{"needType": "CheckBattleTime", "value": 1, "comparison": "GreaterOrEqual"}],
             "buildingsOrderRef": "Field/Towers", "entries": [{"buildingOrderDataRef": "Bots/Order"}]}],
            "defaultBuildingOrder": {"buildingsOrderRef": "Field/Order"}})"},
        {"Field/Variants/None", R"({"type": "BuildingOrderVariantsConfig"})"},
        {"Field/Always", R"({"type": "BattlingPlayerSquadsVariant"})"},
        {"Field/AtPoint", R"({"type": "OneCapturePointAttackVariant"})"},
        {"Field/Usage", R"({"type": "BotGeneralSkillsUsageData", "checkPeriodSeconds": 5, "variability": 1,
            "skillUsageOrder": [{"skillConnector": {"id": "unknown"}, "usage": "Field/Always"},
                                {"skillConnector": {"id": "barrage"}, "usage": "Field/AtPoint"},
                                {"skillConnector": {"id": "barrage"}, "usage": "Field/Always"}]})"},
        {"Field/Order", R"({"type": "BuildingOrderData", "buildingsOrder": [
            {"unitType": "Infantry"}, {"unitType": "Infantry"}, {"unitType": "Infantry"}, {"unitType": "Infantry"},
            {"buildingType": "Fortification", "buildingEntityCount": 1, "selfDelay": 20}]})"},
        {"Field/Points", R"({"type": "CapturePointsOrderData", "pointsOrder": [
            {"pointId": "myB", "state": "Captured", "squadsInfo": [{"squadAsset": "Field/Takers", "amount": 1}]},
            {"pointId": "myB", "state": "Neutral", "squadsInfo": [{"squadAsset": "Field/Takers", "amount": 2}]}]})"},
        {"Field/Points/Mixed", R"({"type": "CapturePointsOrderData", "pointsOrder": [{"pointId": "myB", "squadsInfo": [
            {"squadAsset": "Field/Takers", "amount": 1}, {"squadAsset": "Squads/Rifles", "amount": 1}]}]})"},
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

// A map of 150 makes each of the 15 by 15 regions 10 wide, on which the region numbers in the
// tests rest. The single chosen index belongs to the first variant of Field/Variants and picks its
// entry 1, Field/Ambitious. The second variant gets no index and uses its buildingsOrderRef.
RuntimeConfig Config() {
  auto config = FieldConfig();
  config.mapSize = 150;
  config.chosenBotBuildingOrderIndexes = {1};
  return config;
}

// The first player is a bot, who does only what his components make him do.
class BotTest : public ::testing::Test {
 protected:
  BotTest() {
    frame.Set(bot, PlayerComponent{PlayerRef(0)});
    // Set by hand and already playing, so no test has to wait for a takeover. The scales of 1
    // leave damage and health as they are.
    frame.Set(bot, Bot{.aipData = {AssetIdOf("Field/Mind")}, .damageScale = 1, .healthScale = 1, .isBot = true});
  }

  // Up to the end of the next tick whose number can be divided by the period.
  void RunTo(std::int32_t period, std::int32_t ticksBefore = 0) {
    // Advances at least once, so a second call on a fitting tick goes on to the next one. The
    // second argument shifts the goal: RunTo(100, 1) ends on 99, 199 and so on, one tick early,
    // and RunTo(100, 94) ends on a tick with remainder 6.
    do field.Advance();
    while ((frame.Number() + ticksBefore) % period != 0);
  }
  const AITask& TaskOf(EntityRef squad) {
    // A squad that was never given a task has no UnitAI; it reads as a default task here, so tests
    // can compare the type without a check for null.
    static const AITask kNone;
    const auto* const ai = frame.Get<UnitAI>(squad);
    return ai ? ai->task : kNone;
  }
  // Clears the squads already on the field, so that only those a test spawns afterwards can be
  // given tasks or add to the maps.
  void DestroyAllSquads() {
    for (const auto squad : field.All<Squad>()) Disband(frame, squad);
    field.Advance();
  }

  // The order of these three matters: frame refers into field, and bot is created in frame.
  Field field{Config(), 2, Rules()};
  Frame& frame = field.frame;
  const EntityRef bot = frame.Create();
};

// Follows the bot of player 1 through disconnections and returns. A bot appears at once but waits
// before it plays, and it is gone as soon as the player is back.
TEST(BotActivationTest, BotsPlayForThoseWhoAreGone) {
  Field field(Config(), 4, Rules());
  const auto& frame = field.frame;
  // Looks the bot up anew on each call, since it comes and goes between the steps.
  const auto state = [&] {
    const auto* const bot = frame.Get<Bot>(TryGetBotRef(frame, PlayerRef(1)));
    return !bot ? "none" : bot->isBot ? "plays" : "waits";
  };
  const auto connection = [](InputKind kind) { return std::vector<Input>{{.player = PlayerRef(1), .kind = kind}}; };
  const struct {
    std::vector<Input> inputs;
    FP seconds;
    // The seconds are counted after the tick that takes the inputs. One second after a
    // disconnection the bot still waits, and after 2.1 it plays. The return in between drops the
    // first bot, so the second wait starts from zero.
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
  // Surrender brings a waiting bot too. The disconnection after it must not restart the wait: 1.9
  // seconds would be too short for a new one, so a bot that plays by then has been waiting since
  // the surrender.
  field.Send(1, SurrenderCommand());
  EXPECT_STREQ(state(), "waits");
  field.Advance(connection(InputKind::Disconnected));
  field.Run(1.9_fp);
  EXPECT_STREQ(state(), "plays") << "it didn't begin to wait again";
}

// Drives the simulation directly, to place the disconnection of player 1 between the arrival of
// his data and that of player 0. The takeover must survive until both are there, and player 0, who
// never left, gets no bot.
TEST(BotActivationTest, BotsPlayForThoseWhoLeaveBeforeTheBattle) {
  Simulation simulation(Rules(), {2, ToBytes(Config())});
  Frame frame(simulation);
  const std::vector<Input> ticks[] = {{test::PlayerDataOf(1, test::MakePlayer(2))},
                                      {{.player = PlayerRef(1), .kind = InputKind::Disconnected}},
                                      {test::PlayerDataOf(0, test::MakePlayer(1))}};
  for (const auto& inputs : ticks) simulation.Advance(frame, inputs);
  EXPECT_FALSE(TryGetBotRef(frame, PlayerRef(0)));
  EXPECT_TRUE(TryGetBotRef(frame, PlayerRef(1)));
}

// Covers a plain template, one that doubles health and one without a Bot component. The last must
// create no entity, send no event and leave health alone.
TEST(BotActivationTest, BotsComeFromTheirTemplateOrNotAtAll) {
  const struct {
    const char* prototype;
    std::size_t newEntities;
    FP healthOfHeadquarters;  // times that before
  } cases[] = {{"Bots/Bot", 1, 1}, {"Field/Strong", 1, 2}, {"Field/Nobody", 0, 1}};
  for (const auto& [prototype, newEntities, health] : cases) {
    SCOPED_TRACE(prototype);
    auto config = Config();
    config.botPrototypeRef = {AssetIdOf(prototype)};
    // Without a cooldown the bot takes over on the very tick of the disconnection, so entities,
    // events and health can be compared right after it.
    config.activateBotCooldown = 0;
    Field field(config, 2, Rules());
    auto& frame = field.frame;
    field.Advance({{.player = PlayerRef(0), .kind = InputKind::Connected}});
    const auto headquarters = field.All<DefeatIfLost>()[0];
    auto& walls = *frame.Get<Damageable>(headquarters);
    walls.assetRef = {AssetIdOf("Field/Bunker/Health")};
    PostInitialize(frame, headquarters, walls, false);
    // Half health makes the scaling visible: with Field/Strong both the health and its maximum
    // double, so the headquarters stays half damaged. After the player's return the old number is
    // back and the ratio is still 0.5.
    const auto healthBefore = walls.health = walls.health / 2;
    const auto entities = frame.Entities().size();

    field.Advance({{.player = PlayerRef(0), .kind = InputKind::Disconnected}});
    EXPECT_EQ(frame.Entities().size() - entities, newEntities);
    EXPECT_EQ(field.Count<EventBotActivated>(), newEntities);
    EXPECT_EQ(walls.health, healthBefore * health) << "its damage stays";
    // Recruited while the bot plays, so its maximum already includes the bot's scale. The return
    // has to divide it again, by 2 for Field/Strong, or the player would keep the bot's bonus.
    const auto recruits = field.Spawn(0, {});
    const auto healthOfRecruits = frame.Get<Squad>(recruits)->maxHealth;
    field.Advance({{.player = PlayerRef(0), .kind = InputKind::Connected}});
    EXPECT_EQ(frame.Get<Squad>(recruits)->maxHealth, healthOfRecruits / health);
    EXPECT_EQ(walls.health, healthBefore);
    EXPECT_EQ(HealthRatio(walls), 0.5_fp);
  }
}

// Sends the same freeze command in an ordinary battle and in a scripted one. The bot takes over in
// both; what tells them apart is the spending, which stays at zero within ten seconds only where
// the command is obeyed.
TEST(BotActivationTest, OnlyScenariosFreezeBots) {
  for (const bool isScripted : {false, true}) {
    auto config = Config();
    config.isNewTutorial = isScripted;
    Field field(config, 2, Rules());
    FreezeBotLogicCommand freeze;
    freeze.freezeBotLogic = true;
    field.Send(0, freeze);
    field.Advance({{.player = PlayerRef(1), .kind = InputKind::Connected}});
    field.Advance({{.player = PlayerRef(1), .kind = InputKind::Disconnected}});
    field.Run(10);
    EXPECT_TRUE(field.frame.Get<Bot>(TryGetBotRef(field.frame, PlayerRef(1)))->isBot);
    EXPECT_EQ(TryGetStatistics(field.frame, PlayerRef(1))->supplySpend.total == 0, isScripted);
  }
}

// Checks first the numbering of regions, then what the bot's maps hold for one gun on each side.
TEST_F(BotTest, SeesTheMapAsRegions) {
  const struct {
    FPVector3 position;
    std::int32_t region;
  } places[] = {{{75, 0, 75}, 0}, {{0, 9, 0}, 112}, {{-74, 0, 75}, 14}, {{-80, 0, 75}, 15}, {{70, 0, -74}, 210}};
  // Numbers grow as x falls, then row by row as z falls, and height has no part in it. For x = 0
  // and z = 0 both give (75 - 0) / 10 = 7.5, cut to 7, so the region is 7 * 15 + 7 = 112. For x =
  // 70 and z = -74 it is column 0 of row 14, which is 210.
  for (const auto& [position, region] : places) EXPECT_EQ(FromPositionToArrayIndex(frame, position), region);
  // The way back gives the middle of the region, 5 in from its edges: 75 - 5 = 70.
  EXPECT_EQ(FromRegionIndexToPosition(frame, 0), FPVector3(70, 16, 70));
  EXPECT_EQ(FromRegionIndexToPosition(frame, 224), FPVector3(-70, 16, -70));

  DestroyAllSquads();
  frame.Set(bot, InfluenceMap{});
  frame.Set(bot, ScheduledDefensiveMap{});
  // Player 0's gun goes to x = 0 and the enemy's to x = 30. The latter is column (75 - 30) / 10 =
  // 4 of row 7, region 109.
  for (std::int32_t player = 0; player < 2; ++player) {
    const auto gun = frame.Create();
    frame.Set(gun, PlayerComponent{PlayerRef(player)});
    frame.Set(gun, Transform3D{.position = {player * 30, 0, 0}});
    frame.Set(gun, Unit{});
    frame.Set(gun, Damager{});
    frame.Set(gun, Damageable{});
    // At 5000 health a gun reads as 255 on its own region, half of that on the neighbours and
    // nothing two columns away, which keeps the two guns from overlapping on their own regions.
    frame.Get<Damageable>(gun)->health = 5000;
  }
  // The first call reaches a multiple of 100, the second goes six ticks further, so the grids are
  // read shortly after the hundred mark and not on it.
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
  // Walks from the bot's gun towards the enemy's, one column at a time: i = 0 is region 112 and i
  // = 3 is region 109, where the offensive grids peak.
  for (const auto& [name, grid, values] : grids)
    for (std::int32_t i = 0; i < 6; ++i)
      EXPECT_EQ(ValueAt(grid, 112 - i), values[static_cast<std::size_t>(i)]) << name << ", column " << i;
}

// Looks at two things in one run: squads on their way to a region count as its scheduled defence,
// and the enemy headquarters spreads fear around itself.
TEST_F(BotTest, FearsHeadquartersAndCountsSquadsOnTheirWay) {
  DestroyAllSquads();
  frame.Get<Bot>(bot)->aipData = {AssetIdOf("Field/Wary")};
  frame.Set(bot, InfluenceMap{});
  frame.Set(bot, ScheduledDefensiveMap{});
  // Ends one tick before a multiple of 100, so the first squad is spawned and given its task just
  // ahead of the hundred mark.
  RunTo(100, 1);
  FP power;
  for (const auto player : {0, 1}) {
    const auto squad = field.Spawn(player, test::kAside);
    *BeginTask(frame, squad) = {.type = AITaskType::HoldRegion, .value = 5};
    field.Advance();
    // Measured after a tick and only for the bot's squad. The enemy's squad has the same task and
    // region, but must not add to the defence checked below.
    if (player == 0) power = GetPowerOfSquad(frame, squad);
  }
  RunTo(100, 96);
  EXPECT_EQ(ValueAt(frame.Get<ScheduledDefensiveMap>(bot)->scheduledDefensiveMap, 5), power / 5000 * 255);

  const auto& map = *frame.Get<InfluenceMap>(bot);
  const auto [own, enemy] = GetCommandCentersPositions(frame, 1);
  const auto region = FromPositionToArrayIndex(frame, enemy);
  EXPECT_EQ(ValueAt(map.strategicValueMap, region), 7);
  EXPECT_EQ(ValueAt(map.strategicValueMap, FromPositionToArrayIndex(frame, own)), 0);
  const FP byDistance[] = {2000, 1000, 500, 0};
  for (std::int32_t i = 0; i < 4; ++i) {
    // A step of 16 goes one column and one row further. The value still drops by one stage per
    // step, so a diagonal neighbour is as near as a straight one.
    const auto diagonal = region + i * (kInfluenceMapSide + 1);
    EXPECT_EQ(ValueAt(map.globalOffensiveMap, diagonal), byDistance[i]) << i;
    // The plain values are brought to the scale of the other maps: 2000 becomes 2000 / 5000 * 255
    // = 102, then come 51 and 25.5.
    EXPECT_EQ(ValueAt(map.offensiveMap, diagonal), byDistance[i] / 5000 * 255) << i;
  }
}

// Replaces the player's cards with four made-up ones and checks which of them an entry of the
// order may choose. Where several fit, the choice among them is random.
TEST_F(BotTest, ChoosesAmongItsCards) {
  enum Card : std::uint64_t { kNothing, kRifles, kLight, kRare, kHeavy };
  const BuildingOrderElementData cards[] = {
      {.id = kRifles, .tier = 1, .rarity = 1, .unitType = UnitType::Infantry},
      {.id = kLight,
       .tags = EntityTag::Fast | EntityTag::Cheap,
       .tier = 1,
       .rarity = 2,
       .unitType = UnitType::ArmoredCar},
      {.id = kRare, .tags = EntityTag::Fast, .tier = 1, .rarity = 3, .unitType = UnitType::ArmoredCar},
      {.id = kHeavy, .tier = 2, .rarity = 4, .unitType = UnitType::ArmoredCar},
  };
  const auto& statistics = *TryGetStatistics(frame, PlayerRef(0));
  // Rebuilds one of the player's lists, grouped by the member that key points to. Clearing it
  // first removes his real cards, which could otherwise be chosen as well.
  const auto index = [&](auto lists, auto key) {
    frame.Resolve(lists).Clear();
    for (const auto& card : cards) {
      auto& list = frame.Resolve(lists).GetOrAdd(card.*key);
      frame.Allocate(list.ids).Add(card);
    }
  };
  // The same cards go into all three lists, because an entry may name a type, a tier or a rarity,
  // alone or together. A card left out of one list would make the cases depend on which list is
  // searched.
  index(statistics.availableUnitsByType, &BuildingOrderElementData::unitType);
  index(statistics.availableUnitsByTier, &BuildingOrderElementData::tier);
  index(statistics.availableUnitsByRarity, &BuildingOrderElementData::rarity);

  const struct {
    const char* entry;
    std::set<std::uint64_t> chosen;
    bool wantsTier = false;
  } cases[] = {
      {R"({"unitType": "ArmoredCar"})", {kLight, kRare, kHeavy}},
      {R"({"unitType": "ArmoredCar", "rarity": 3})", {kRare}},
      {R"({"unitType": "ArmoredCar", "rarity": 9, "tier": 1})", {kLight, kRare}},
      {R"({"unitType": "ArmoredCar", "tags": "Fast, Cheap"})", {kLight}},
      {R"({"tier": 1, "tags": "Fast"})", {kLight, kRare}},
      {R"({"rarity": 4})", {kHeavy}},
      {R"({"unitType": "ArmoredCar", "tier": 2})", {kNothing}, true},
      {R"({"unitType": "ArmoredCar", "tier": 2, "cheat": true})", {kHeavy}},
      {R"({"unitType": "HeavyVehicle"})", {kRifles}},
      {R"({"buildingType": "Infrastructure"})", {AssetIdOf("Field/Tower")}},
      {R"({"useSquadId": true, "squadId": {"id": "rifles"}})", {AssetIdOf("Squads/Rifles")}},
      {R"({"useSquadId": true, "squadId": {"id": "horses"}})", {kNothing}},
      {R"({"useSquadId": true, "overrideSquadAsset": "Field/Tank"})", {AssetIdOf("Field/Tank")}},
  };
  for (const auto& [entry, expected, wantsTier] : cases) {
    // A new manager for each case, so a wish for a higher tier can't carry over from the one
    // before.
    EntityBuildingManager manager;
    std::set<std::uint64_t> chosen;
    // Repeats the draw until each fitting card should have turned up. With three equal candidates
    // a given one is missed 40 times in a row with a chance of (2/3)^40, about one in ten million.
    for (int i = 0; i < 40; ++i)
      chosen.insert(
          GetEntityByParameters(frame, PlayerRef(0), FromJson<BuildingOrderData::BuildingOrderInfo>(entry), manager));
    EXPECT_EQ(chosen, expected) << entry;
    EXPECT_EQ(bool(manager.needIncreaseTier), wantsTier) << entry;
  }
}

// Lets the battle time pass the conditions of Field/Variants, which begin to hold at 1 and 2
// seconds, and reads which order the manager follows.
TEST_F(BotTest, ChangesItsOrderAsTheBattleGoes) {
  frame.Set(bot, EntityBuildingManager{.buildingOrderVariants = {AssetIdOf("Field/Variants")},
                                       .playerReplacingBuildingOrder = {AssetIdOf("Field/Variants/None")},
                                       .updateRate = 0.01_fp});
  auto& manager = *frame.Get<EntityBuildingManager>(bot);
  // The default, a variant for which nothing was drawn, and what was drawn for the first one.
  for (const auto* const order : {"Field/Order", "Field/Towers", "Field/Ambitious"}) {
    ASSERT_FALSE(field.StateOf(0).tierUpgrading);
    // Takes the supply away before each step, so the upgrade at the end can't be explained by
    // savings; Field/Ambitious has cheatTier set.
    field.StateOf(0).supply = 0;
    field.Run(0.8_fp);
    EXPECT_EQ(manager.debug_buildingOrder.id, AssetIdOf(order)) << order;
  }
  EXPECT_TRUE(field.StateOf(0).tierUpgrading) << "the last order wants a tier, and gets it for nothing";

  EXPECT_EQ(field.errors, "");
  // From now on the order for replaced players counts. It points to a config without variants or
  // default, so there is nothing to follow and one tick logs the error.
  frame.Get<Bot>(bot)->isReplacingPlayer = true;
  field.Advance();
  EXPECT_EQ(field.errors, "Bot missing building order\n");
}

// Three sites fit the order, and only the hand-made map tells them apart. Field/Towers wants two
// buildings, cheats on their price and leaves 2 seconds between them.
TEST_F(BotTest, BuildsWhereItIsStrongest) {
  const auto addSite = [&](FPVector3 position, CapturePointId point = CapturePointId::none) {
    const auto site = frame.Create();
    frame.Set(site, PlayerComponent{PlayerRef(0)});
    frame.Set(site, Transform3D{.position = position});
    frame.Set(site,
              ConstructionPoint{.constructionsFilter = ConstructionType::Infrastructure, .capturePointId = point});
    return site;
  };
  const EntityRef sites[] = {addSite({-55, 0, 0}), addSite({55, 0, 0}), addSite({0, 0, 35})};
  // Gives one mark per site in the order of the array, so "+--" means that only the site at x =
  // -55 is built on.
  const auto built = [&] {
    std::string marks;
    for (const auto site : sites) marks += frame.IsValid(frame.Get<ConstructionPoint>(site)->construction) ? '+' : '-';
    return marks;
  };
  RunTo(100, 90);
  InfluenceMap map;
  // The strength lies at z = 30, three rows from the site at z = 0. The site is chosen for it all
  // the same, so strength in the surroundings counts and not just that of its own region.
  map.defensiveMap[static_cast<std::size_t>(FromPositionToArrayIndex(frame, {-55, 0, 30}))] = 1;
  map.offensiveMap[static_cast<std::size_t>(FromPositionToArrayIndex(frame, {-55, 0, 0}))] =
      9;  // its own doesn't count
  frame.Set(bot, map);
  frame.Set(bot, EntityBuildingManager{.buildingOrderData = {AssetIdOf("Field/Towers")}, .updateRate = 0.01_fp});
  // With no supply, whatever gets built is built because the entry cheats.
  field.StateOf(0).supply = 0;
  const auto atUnheldPoint = addSite({20, 0, -20}, CapturePointId::strategyA);
  // Calls the system by itself, so the site at the unheld point is judged without a tick passing.
  // It is destroyed right after, since it would go on holding up the other three.
  frame.FindSystem<EntityBuildingManagementSystem>()->Update(frame);
  EXPECT_EQ(built(), "---") << "a point with a site has to be held first";
  frame.Destroy(atUnheldPoint);
  // The first building comes at once, the second after the delay of 2 seconds: it is missing at
  // 1.9 and there at 2.2. The two sites left are equal, which shows that ties go to the later one.
  field.Run(1.9_fp);
  EXPECT_EQ(built(), "+--");
  field.Run(0.3_fp);
  EXPECT_EQ(built(), "+-+") << "the later one of equals";
  field.Run(3);
  EXPECT_EQ(built(), "+-+") << "two are enough";
}

// Plays a whole order of four infantry squads and one fortification, from empty pockets to the
// replacement of a lost building.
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
  // The order asks for four squads in all, not for four more: the squad spawned at the start
  // counts towards them.
  EXPECT_EQ(countSquads(), 4);

  const auto* const site = frame.Get<ConstructionPoint>(field.Find<ConstructionPoint>({12, 0, 0}));
  ASSERT_TRUE(frame.IsValid(site->construction));
  DestroyBuilding(frame, site->construction);
  // Refills the supply, so that only the entry's selfDelay of 20 can hold the rebuilding back. The
  // checks at 18 and 22 seconds after the loss lie on either side of it.
  field.StateOf(0).supply = 1000;
  field.Run(18);
  EXPECT_FALSE(frame.IsValid(site->construction)) << "not at once again";
  field.Run(4);
  EXPECT_TRUE(frame.IsValid(site->construction));
  EXPECT_EQ(field.errors, "");
}

// Three squads stand in the same place, but one has a task already. Only the other two may be
// sent, and both go to region 112, where the resource point is worth 1000 against 10 for the
// strategic one.
TEST_F(BotTest, SendsFreeSquadsWhereItIsWorthMost) {
  DestroyAllSquads();
  frame.Set(bot, InfluenceMap{});
  frame.Set(bot, ScheduledDefensiveMap{});
  const EntityRef squads[] = {field.Spawn(0, test::kAside), field.Spawn(0, test::kAside), field.Spawn(0, test::kAside)};
  BeginTask(frame, squads[0])->type = AITaskType::HoldPosition;
  // The maps have to be filled before squads are sent, hence a stop at a multiple of 100 first and
  // then one at a multiple of 110.
  RunTo(100);
  RunTo(110);
  EXPECT_EQ(TaskOf(squads[0]).type, AITaskType::HoldPosition);
  for (const auto squad : {squads[1], squads[2]}) {
    EXPECT_EQ(TaskOf(squad).type, AITaskType::HoldRegion);
    EXPECT_EQ(TaskOf(squad).value, 112);
    EXPECT_LT(Distance(frame.Get<Squad>(squad)->activeCommandPosition, test::kPoint), 10);
  }
}

// Compares two regions whose values are written into the maps by hand. All other regions stay at
// zero, so whatever is chosen comes from the numbers of the case.
TEST_F(BotTest, WeighsRegions) {
  constexpr std::int32_t kFirst = 100;
  constexpr std::int32_t kSecond = 130;
  struct Region {
    FP strategic, offensive, defensive, scheduled;
  };
  // Threat and friends weigh three times: 12 - 3 * 1 = 9 loses to 10, and 10 + 3 * 1 = 13 beats
  // 12. At a weight of two both would be ties, which go to the later region, so these numbers tell
  // the weights apart. A region is passed over once the scheduled strength matches the threat: 5
  // against 5 is enough, 5 against 6 isn't, and 99 - 18 = 81 wins. The region that is too strong
  // would win by its value.
  const struct {
    const char* name;
    Region first, second;
    std::int32_t chosen;
  } cases[] = {
      {"worth more", {11}, {10}, kFirst},
      {"the later one of equals", {10}, {10}, kSecond},
      {"a threat counts three times", {10}, {12, 1}, kFirst},
      {"and so do friends", {10, 0, 1}, {12}, kFirst},
      {"enough are on their way", {10}, {99, 5, 0, 5}, kFirst},
      {"too few are on their way", {10}, {99, 6, 0, 5}, kSecond},
      {"too strong", {10}, {99999, 9999}, kFirst},
      {"nothing is worth anything", {}, {-1}, 0},
  };
  DestroyAllSquads();
  frame.Get<Bot>(bot)->aipData = {AssetIdOf("Field/Picky")};
  const auto squad = field.Spawn(0, test::kAside);
  // The cases all run on this one tick, a multiple of 110, because the system is called directly
  // and the battle doesn't advance between them.
  RunTo(110);
  for (const auto& [name, first, second, chosen] : cases) {
    InfluenceMap map;
    ScheduledDefensiveMap scheduled;
    for (const auto& [index, region] :
         {std::pair(std::size_t{kFirst}, first), std::pair(std::size_t{kSecond}, second)}) {
      map.strategicValueMap[index] = region.strategic;
      map.offensiveMap[index] = region.offensive;
      map.defensiveMap[index] = region.defensive;
      scheduled.scheduledDefensiveMap[index] = region.scheduled;
    }
    frame.Set(bot, map);
    frame.Set(bot, scheduled);
    *BeginTask(frame, squad) = {};
    frame.FindSystem<TroopAllocationSystem>()->Update(frame);
    EXPECT_EQ(TaskOf(squad).value, chosen) << name;
  }
}

// The point wants one squad for each of two entries, and the squads spawned here fit both. One
// squad alone must not satisfy the two, and nobody is sent until the whole demand can be met.
TEST_F(BotTest, CountsEachSquadOnce) {
  DestroyAllSquads();
  // Bots pass over a capture point without a BuffList, so the point gets an empty one.
  frame.Set(field.Find<CapturePoint>(test::kPoint), BuffList{});
  frame.Set(bot, CapturePointsManager{.pointsOrderData = {AssetIdOf("Field/Points/Mixed")}});
  const auto first = field.Spawn(0, test::kAside);
  field.Advance();
  EXPECT_EQ(TaskOf(first).type, AITaskType::None) << "it fits both entries, and fills one";
  const auto second = field.Spawn(0, test::kAside);
  // Two more are free when the manager looks again, yet only two go: the point needs no third
  // squad once its demand is met.
  const EntityRef late[] = {field.Spawn(0, test::kAside), field.Spawn(0, test::kAside)};
  field.Run(1);
  for (const auto squad : {first, second}) EXPECT_EQ(TaskOf(squad).type, AITaskType::CapturePoint);
  for (const auto squad : late) EXPECT_EQ(TaskOf(squad).type, AITaskType::None) << "the point is busy";
}

// Field/Points lists the same point twice, for one squad when it is captured and for two when it
// is neutral. Nobody holds it here, so two squads are sent and the third stays free.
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
  // Owner and state are both set, to make this a point captured by the enemy. It isn't on the
  // list: the squad that the list left over is sent there.
  frame.Get<PlayerComponent>(other)->value = PlayerRef(1);
  frame.Get<CapturePoint>(other)->state = CaptureState::Captured;
  field.Advance();
  EXPECT_EQ(TaskOf(squads[2]).target, other) << "who is left attacks";
}

// The bot of player 0 wants two squads for a point but has an ally, player 2, who owns the ones
// spawned. They may be used only once a bot plays for player 2 as well.
TEST(BotTeamTest, PeopleKeepTheirSquads) {
  Field field(Config(), 4, Rules());
  auto& frame = field.frame;
  const auto addBot = [&](std::int32_t player) {
    const auto bot = frame.Create();
    frame.Set(bot, PlayerComponent{PlayerRef(player)});
    frame.Set(bot, Bot{.damageScale = 1, .healthScale = 1, .isBot = true});
    return bot;
  };
  frame.Set(addBot(0), CapturePointsManager{.pointsOrderData = {AssetIdOf("Field/Points")}});
  frame.Set(field.Find<CapturePoint>(test::kPoint), BuffList{});
  for (std::int32_t i = 0; i < 2; ++i) field.Spawn(2, test::kAside);
  field.Run(2);
  // BeginTask adds a UnitAI to a squad that has none, so the number of these components tells how
  // many squads were given a task.
  EXPECT_EQ(field.All<UnitAI>().size(), 0);
  addBot(2);
  field.Run(2);
  EXPECT_EQ(field.All<UnitAI>().size(), 2) << "another bot shares his";
}

// Field/Scenery asks for three rifle squads. Two are left waiting without a task, and only when
// the third arrives are all of them sent together.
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
    // The goals may differ from the task's position, as squads are spread around it, but have to
    // stay within 9 of it.
    EXPECT_LT(Distance(frame.Get<Squad>(squad)->activeCommandPosition, {20, 0, 20}), 9) << "each has its place";
  }
}

// Weighs an even threat on the whole map against the bot's own strength of 10. Below twice that
// strength only the weak squad is saved, by a retreat; from twice on a squad is sent into the
// house.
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
    // Ends on the tick before a multiple of 150, so the decision falls on the Advance below. The
    // maps are overwritten as late as this, or the bot would judge by values of its own making.
    RunTo(150, 1);
    auto& map = *frame.Get<InfluenceMap>(bot);
    map.offensiveMap.fill(offensive);
    map.defensiveMap.fill(10);
    // Set again each time, so the weak squad starts every round equally weak, whatever happened to
    // it in between.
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
  // The limit is sharp: 19 against 10 sends nobody into the house, 20 does, and going back to 19
  // ends that task again.
  threaten(20);
  EXPECT_EQ(countInHouses(), 1) << "one at a time";
  threaten(19);
  EXPECT_EQ(countInHouses(), 0);
}

// Freezing stops a bot's other plans but not its skills. In Field/Usage the first entry names an
// unknown skill and the second finds no enemy at a point, so the third has to be reached on each
// check.
TEST_F(BotTest, UsesASkillNowAndThenEvenWhenFrozen) {
  frame.Set(bot, BotGeneralSkillsUser{.generalSkillsUsageData = {AssetIdOf("Field/Usage")}});
  frame.Globals<Globals>().freezeBotLogic = true;
  std::vector<std::int32_t> seconds;
  while (frame.GameTime() < 16) {
    field.Advance();
    if (field.Count<EventOnSkillActivated>() > 0) seconds.push_back(frame.GameTime().ToInt());
  }
  // Checks come every 5 seconds, and a variability of 1 lets none be skipped. The loop ends at 16,
  // which leaves room for exactly three.
  EXPECT_THAT(seconds, ElementsAre(5, 10, 15));
}

// One squad that has just fired has to be enough for a share of 0.1, even though a modifier
// changes the limit of team points. The needed size of a fight must not grow with that limit.
TEST(BotSkillTest, LargerArmiesNeedNoLargerFight) {
  auto config = Config();
  config.GlobalBattleModifiers.NumericModifiers = {{NumericModifierKey::TeampointsMaxModifier, 0, 100}};
  Field field(config, 2, Rules());
  const auto squad = field.Spawn(0, test::kAside);
  field.Run(1);
  field.frame.Get<Squad>(squad)->lastFireTime = field.frame.GameTime();
  BattlingPlayerSquadsVariant inBattle;
  inBattle.squadsInBattlePercentage = 0.1_fp;
  inBattle.lastFireTimeBattleDetectionSeconds = 2;
  EXPECT_TRUE(inBattle.FindTarget(field.frame, PlayerRef(0)));
}

// Asks each way of aiming for a target directly, without a bot that uses the skill, first where it
// should find none and then with the least that gives it one.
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
  // A shot one second ago lies within the window of 2 seconds, so the squad counts as fighting and
  // is the target.
  frame.Get<Squad>(own)->lastFireTime = frame.GameTime() - 1;
  EXPECT_EQ(inBattle.FindTarget(frame, me)->position, frame.Get<Transform3D>(own)->position);

  const OneCapturePointAttackVariant atPoint;
  EXPECT_FALSE(atPoint.FindTarget(frame, me));
  // The bot's own squad stands at the point too, but mustn't count: each point then has one enemy,
  // and the loss of 10 health at the first decides for the other.
  frame.Set(own, AtTheCapturePoint{field.Find<CapturePoint>(test::kPoint)});
  frame.Set(enemies[0], AtTheCapturePoint{field.Find<CapturePoint>(test::kPoint)});
  frame.Set(enemies[1], AtTheCapturePoint{field.Find<CapturePoint>(test::kStrategicPoint)});
  frame.Get<Squad>(enemies[0])->health -= 10;
  EXPECT_EQ(atPoint.FindTarget(frame, me)->position, test::kStrategicPoint) << "of as many, the healthier ones";
  // Now it is two enemies against one, and numbers come before health, although one of the two is
  // damaged.
  frame.Set(enemies[2], AtTheCapturePoint{field.Find<CapturePoint>(test::kPoint)});
  EXPECT_EQ(atPoint.FindTarget(frame, me)->position, test::kPoint);
  OneCapturePointAttackVariant atTheirPoint;
  atTheirPoint.holder = PlayerTarget::Enemy;
  EXPECT_FALSE(atTheirPoint.FindTarget(frame, me)) << "nobody holds one";
  const auto theirs = field.Find<CapturePoint>(test::kStrategicPoint);
  // More enemies still stand at the other point, but only this one is held by the enemy, so the
  // condition on the holder comes before the count.
  frame.Get<PlayerComponent>(theirs)->value = PlayerRef(1);
  EXPECT_EQ(atTheirPoint.FindTarget(frame, me)->targetRef, theirs);

  TargetedLowHealthIdlingEnemySquadVariant atWeak;
  atWeak.squadHealthThreshold = 0.5_fp;
  atWeak.idlingTimeSeconds = 0.5_fp;
  EXPECT_FALSE(atWeak.FindTarget(frame, me));
  // Standing still isn't enough by itself: the first enemy keeps nearly all its health and stays
  // above the threshold of 0.5, while the other two get 20 and 40.
  for (const auto enemy : enemies) frame.Set(enemy, SquadMovementIdlingTime{.seconds = 1});
  for (const auto i : {1, 2}) frame.Get<Squad>(enemies[i])->health = 20 * i;
  EXPECT_EQ(atWeak.FindTarget(frame, me)->position, frame.Get<Transform3D>(enemies[1])->position);
  EXPECT_NE(atWeak.FindTarget(frame, me)->direction, FPVector2()) << "bombs would all fall on one spot";
  // The weakest has moved just now and drops out, so the choice passes to the next weakest, with
  // 40.
  frame.Get<SquadMovementIdlingTime>(enemies[1])->seconds = 0;
  EXPECT_EQ(atWeak.FindTarget(frame, me)->position, frame.Get<Transform3D>(enemies[2])->position);
}

}  // namespace
}  // namespace game::simulation
