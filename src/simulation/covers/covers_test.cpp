/*
 * Tests covers, deployment and repair on a small simulated field. Commands go through the field as
 * a player would send them, while behaviour actions and one system are called directly, so a step
 * is tested without the state machine that would choose it. Where several systems must work
 * together, the field is run on for some time instead. References to components are held across
 * these runs, so later checks read the live state.
 */
#include <gmock/gmock.h>

#include "simulation/buffs/buff_list.h"
#include "simulation/combat/damageable.h"
#include "simulation/covers/commands.h"
#include "simulation/covers/cover_behaviour.h"
#include "simulation/covers/cover_data.h"
#include "simulation/covers/cover_systems.h"
#include "simulation/covers/repairer_system.h"
#include "simulation/covers/unit_deployment_data.h"
#include "simulation/covers/unit_deployment_systems.h"
#include "simulation/model/markers.h"
#include "simulation/movement/movable.h"
#include "simulation/squads/squad_orders.h"
#include "simulation/squads/unit.h"
#include "simulation/testing/test_field.h"

namespace game::simulation {
namespace {

using test::Field;

// Shared by the tests that need a single field with default settings; frame is just a shorter name
// for the field's own.
class CoversTest : public ::testing::Test {
 protected:
  // A house with room for two soldiers and a door on each side.
  EntityRef Build(FPVector3 position) {
    const auto house = frame.Create();
    frame.Set(house, Transform3D{position, {}});
    frame.Set(house, PlayerComponent{});
    frame.Set(house, TeamComponent{});
    frame.Set(house, Damageable{.health = 10, .maxHealthBase = 10});
    // The capacity counts squads, not soldiers, so one squad fills the house however many slots it
    // has.
    Cover cover{.coverData = {AssetIdOf("Field/House")}, .squadCapacity = 1};
    const auto doors = frame.Allocate(cover.entryPoints);
    doors.Add({-5, 0, 0});
    doors.Add({5, 0, 0});
    const auto slots = frame.Allocate(cover.slots);
    slots.Add({.position = {0, 2, 1}, .angle = 90});
    slots.Add({.position = {0, 2, -1}});
    // Set comes after both lists are allocated and filled, since cover is a local value until then
    // and the house must get it complete.
    frame.Set(house, cover);
    return house;
  }
  EntityRef UnitOf(EntityRef squad, std::int32_t index) { return frame.Resolve(frame.Get<Squad>(squad)->units)[index]; }
  FPVector3 PositionOf(EntityRef entity) { return frame.Get<Transform3D>(entity)->position; }

  Field field;
  Frame& frame = field.frame;
};

TEST_F(CoversTest, SquadsGoInAndOut) {
  const auto house = Build({20, 1, 20});
  const auto squad = field.Spawn(0, test::kAside);
  InCoverCommand in;
  // Besides the squad, the selection holds a house, an empty reference and an entity that was not
  // created here, which the command must pass over without harm to the squad's order.
  in.selected = {squad, house, {}, {99999, 3}};
  in.coverEntity = house;
  field.Send(1, in);
  EXPECT_FALSE(frame.Get<Squad>(squad)->activeCommandTarget) << "the squad isn't his";
  field.Send(0, in);
  EXPECT_EQ(frame.Get<Squad>(squad)->activeCommand, UnitCommand::InCover);

  // One unit's update brings in the whole squad, as the positions of units 0 and 1 show.
  PassiveAIAction_InCover().Update(frame, UnitOf(squad, 1));
  EXPECT_TRUE(IsFull(frame, *frame.Get<Cover>(house)));
  EXPECT_EQ(frame.Get<PlayerComponent>(house)->value, PlayerRef(0));
  // Slots are relative to the house: {20, 1, 20} plus {0, 2, 1} gives {20, 3, 21}.
  EXPECT_EQ(PositionOf(UnitOf(squad, 0)), FPVector3(20, 3, 21));
  EXPECT_EQ(PositionOf(UnitOf(squad, 1)), FPVector3(20, 3, 19));
  EXPECT_EQ(field.errors, "Cover slots not enough.\n") << "for the third one";

  // Both orders have their point at x = 60. The aggressive move leaves by the door nearest to it,
  // at 20 + 5 = 25, while under an InCover order the squad comes out by the first door, at 20 - 5
  // = 15.
  const struct {
    UnitCommand command;
    FP x;
  } cases[] = {{UnitCommand::MoveAggressive, 25}, {UnitCommand::InCover, 15}};
  for (const auto& [command, x] : cases) {
    auto& order = *frame.Get<Squad>(squad);
    order.activeCommand = command;
    order.activeCommandPosition = {60, 1, 20};
    // Unit 2 found no slot, yet its update still takes the whole squad out.
    PassiveAIAction_OutOfCover().Update(frame, UnitOf(squad, 2));
    EXPECT_EQ(PositionOf(UnitOf(squad, 0)), FPVector3(x, 1, 20));
    EXPECT_FALSE(frame.Get<Coverable>(squad)->isInCover);
    EXPECT_FALSE(frame.Get<PlayerComponent>(house)->value);
    // Goes back in at the end of each round, so the next one starts from inside and the squad is
    // in the house when that is destroyed below.
    order.activeCommandTarget = house;
    PassiveAIAction_InCover().Update(frame, UnitOf(squad, 0));
  }

  frame.Get<Damageable>(house)->health = 0;
  field.Advance();
  EXPECT_FALSE(frame.IsValid(house));
  EXPECT_FALSE(frame.IsValid(squad)) << "it falls with the house";
  EXPECT_TRUE(field.Find<MapObject>({20, 1, 20})) << "the ruin";
}

// A cover that already belongs to a player keeps him when an ally's squad gets in, unlike the
// house without an owner above, which passes to whoever enters.
TEST(CoversOfAlliesTest, CarriersStayWithTheirPlayer) {
  Field field(test::FieldConfig(), 4);
  auto& frame = field.frame;
  const auto vehicle = frame.Get<Squad>(field.Spawn(0, test::kAside))->leader;
  frame.Set(vehicle, Cover{.squadCapacity = 1});
  const auto squad = field.Spawn(2, test::kAside);
  frame.Get<Squad>(squad)->activeCommandTarget = vehicle;
  PassiveAIAction_InCover().Update(frame, frame.Get<Squad>(squad)->leader);
  EXPECT_TRUE(frame.Get<Coverable>(squad)->isInCover);
  EXPECT_EQ(frame.Get<PlayerComponent>(vehicle)->value, PlayerRef(0));
}

// Follows one squad from the order to deploy, through the time it takes, to the delayed retreat
// that must first pack it up. Movement is disabled from the moment deployment begins and is free
// again once the retreat is ordered.
TEST_F(CoversTest, UnitsDeployAndPackUpToRetreat) {
  const auto squad = field.Spawn(0, test::kAside);
  const auto& component = *frame.Get<Squad>(squad);
  for (const auto unit : frame.Resolve(component.units))
    frame.Set(unit, UnitDeployment{.settings = {AssetIdOf("Field/Modes")}});
  const auto& movable = *frame.Get<Movable>(UnitOf(squad, 2));
  SwitchDeploymentModeCommand command;
  command.selected = {squad};
  command.deployed = true;
  field.Send(0, command);
  EXPECT_TRUE(IsSquadDeploying(frame, component));
  EXPECT_TRUE(movable.disabled);
  EXPECT_FALSE(IsSquadReadyForDeploy(frame, squad));
  field.Run(1);
  EXPECT_FALSE(IsSquadDeploying(frame, component));
  EXPECT_TRUE(IsSquadDeployed(frame, component));
  EXPECT_FALSE(CanDeployedSquadRetreat(frame, component));

  // The retreat must come later than 0.5 and no later than 1.1 seconds after this, so the two runs
  // enclose the delay.
  frame.Set(squad, DeployedSquadDelayedRetreat{.target = test::kPoint});
  field.Run(0.5_fp);
  EXPECT_NE(component.activeCommand, UnitCommand::Retreat);
  field.Run(0.6_fp);
  EXPECT_EQ(component.activeCommand, UnitCommand::Retreat);
  EXPECT_EQ(component.activeCommandPosition, test::kPoint);
  EXPECT_FALSE(movable.disabled);
}

// Only the one system is updated here, so nothing else can change the buffs or the health between
// ticks.
TEST_F(CoversTest, UnitsPackUpByThemselvesWhenABuffTellsThem) {
  const auto unit = UnitOf(field.Spawn(0, test::kAside), 0);
  frame.Set(unit, UnitDeployment{.settings = {AssetIdOf("Field/Modes/Automatic")}, .deployed = true});
  const auto& deployment = *frame.Get<UnitDeployment>(unit);
  auto& health = frame.Get<Damageable>(unit)->health;
  const auto full = health;
  const auto buffs = frame.Get<BuffList>(unit)->conditionalBuffs;
  const Effect effect{.type = EffectType::SwitchDeployment};
  // The steps build on each other. Two runs of 15 ticks with the buff, parted by one without,
  // leave the unit deployed. At half health even 50 more don't switch it, but they don't restart
  // the wait either, so 10 ticks at full health are then enough.
  const struct {
    bool hasBuff, isWhole;
    int ticks;
    bool deployed;
  } steps[] = {{false, true, 1, true}, {true, true, 15, true},  {false, true, 1, true},
               {true, true, 15, true}, {true, false, 50, true}, {true, true, 10, false}};
  for (const auto& [hasBuff, isWhole, ticks, deployed] : steps) {
    frame.Resolve(buffs).Clear();
    if (hasBuff) AddNewBuff(frame, buffs, {&effect, 1});
    health = isWhole ? full : full / 2;
    for (int i = 0; i < ticks; ++i) frame.FindSystem<UnitDeploymentAutoSwitchSystem>()->Update(frame);
    EXPECT_EQ(deployment.deployed, deployed) << ticks;
  }
}

// Checks first which target is chosen, then when the repair of it starts and ends.
TEST_F(CoversTest, RepairsWhatIsNearInQuietTimes) {
  const auto engineer = UnitOf(field.Spawn(0, test::kAside), 0);
  frame.Set(engineer, Repairer{.assetConfig = {AssetIdOf("Field/Repair")}});
  auto& repairer = *frame.Get<Repairer>(engineer);
  const auto damage = [&](EntityRef squad) {
    const auto unit = UnitOf(squad, 0);
    frame.Get<Damageable>(unit)->health /= 2;
    return unit;
  };
  const auto at = [](int distance) { return test::kAside + FPVector3{0, 0, distance}; };
  // The three nearest squads each fail one condition, so the search must pass them over and take
  // the truck at 20.
  field.Spawn(0, at(3), "Field/Truck");          // whole
  damage(field.Spawn(1, at(4), "Field/Truck"));  // the enemy's
  damage(field.Spawn(0, at(5)));                 // no vehicle
  const auto truck = damage(field.Spawn(0, at(20), "Field/Truck"));
  const auto tank = damage(field.Spawn(0, at(25), "Field/Tank"));
  const auto search = RepairTargetSearchParams::Default(frame, test::kAside, engineer, repairer);
  EXPECT_EQ(SearchRepairTarget(frame, engineer, search, {}), truck);

  using enum TargetPriorityData::TargetType;
  const TargetPriorityData::PriorityData priorities[] = {{LightVehicle, 1}, {HeavyVehicle, 2}};
  frame.Get<Transform3D>(truck)->position = at(2);
  EXPECT_EQ(SearchRepairTarget(frame, engineer, search, priorities), truck) << "the tank is out of reach";
  // Now both are in reach, and the tank with priority 2 wins over the truck with 1, though it is
  // at 4 and the truck at 2.
  frame.Get<Transform3D>(tank)->position = at(4);
  EXPECT_EQ(SearchRepairTarget(frame, engineer, search, priorities), tank);

  auto& squad = *frame.Get<Squad>(frame.Get<Unit>(engineer)->squad);
  // One condition fails at a time: first the distance, then a shot only half a second ago. The
  // last case meets both.
  const struct {
    int distance;
    FP quietFor;
    bool repairs;
  } cases[] = {{20, 9, false}, {4, 0.5_fp, false}, {4, 9, true}};
  field.Run(2);
  repairer.SetTarget(frame, truck);
  for (const auto& [distance, quietFor, repairs] : cases) {
    frame.Get<Transform3D>(truck)->position = at(distance);
    // Moves only the last shot; the system takes the later of this and the last damage.
    squad.lastFireTime = frame.GameTime() - quietFor;
    field.Advance();
    EXPECT_EQ(repairer.repairing, repairs) << distance;
  }
  const auto buffs = frame.Resolve(frame.Get<BuffList>(truck)->timedBuffs);
  ASSERT_EQ(buffs.Count(), 1);
  EXPECT_EQ(buffs[0].timeLeft, 3) << "until the next one";

  auto& damageable = *frame.Get<Damageable>(truck);
  damageable.health = MaxHealth(damageable);
  // The end is noticed at the next attempt, so the run must outlast the reload delay. The whole
  // truck is then dropped as target.
  field.Run(3.1_fp);
  EXPECT_FALSE(repairer.repairing);
  EXPECT_FALSE(repairer.target);
}

}  // namespace
}  // namespace game::simulation
