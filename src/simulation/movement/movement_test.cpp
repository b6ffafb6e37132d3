/*
 * Checks movement by numbers, from the layout of formations to whole marches over the map. Rates
 * show up as what one tick changes, and a tick is 0.05 seconds here: 40 degrees a second turn a
 * unit by 2. The tests of single decisions build MovableStats by hand and call the movement data
 * directly. The test of marches lets the simulation run and looks only at where units go. Most
 * tests go through a table of cases, and the text after << names the one that failed.
 */
#include <gmock/gmock.h>

#include "platform/lockstep/navigation/navigation_system.h"
#include "platform/lockstep/physics/physics_system.h"
#include "platform/lockstep/transform.h"
#include "simulation/flow/globals.h"
#include "simulation/model/math.h"
#include "simulation/movement/formations.h"
#include "simulation/movement/movable_data.h"
#include "simulation/movement/movable_system.h"
#include "simulation/movement/position_utils.h"
#include "simulation/movement/squads_group.h"
#include "simulation/spatial/clusters.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/unit.h"
#include "simulation/testing/test_battle.h"

namespace game::simulation {
namespace {

using ::testing::ElementsAre;

// The order of places matters as well as their positions, since the whole vectors are compared.
// Quad comes twice because the number of squads changes its layout: with five, two places come at
// the sides first.
TEST(SquadFormationTest, LaysOutPlaces) {
  struct Case {
    FormationType type;
    std::vector<FPVector2> places;
  };
  const Case cases[] = {
      {FormationType::HorizontalLine, {{2, 0}, {-2, 0}, {-4, 0}, {4, 0}, {6, 0}, {-6, 0}}},
      {FormationType::VerticalLine, {{0, -2}, {0, -4}}},
      {FormationType::Triangle, {{-1, -2}, {1, -2}, {-2, -4}, {0, -4}}},
      {FormationType::Quad, {{-2, 0}, {-2, -2}, {0, -2}, {0, 0}}},
      {FormationType::Quad, {{-2, 0}, {2, 0}, {-2, -2}, {0, -2}, {0, 0}}},
      {FormationType::Spiral, {{2, -2}, {2, 0}, {2, 2}}},
  };
  for (const auto& [type, expected] : cases) {
    // The filler (9, 9) is none of the expected places, so a place that isn't written shows up.
    std::vector<FPVector2> places(expected.size(), {9, 9});
    GenerateFormation(type, 2, places);
    EXPECT_EQ(places, expected) << static_cast<int>(type);
  }
  EXPECT_EQ(GetPositionInSpiral(0), (FPVector2{0, -1}));
  EXPECT_EQ(GetPositionInSpiral(8), (FPVector2{-1, -2}));
}

// Squads shouldn't cross each other's way. From -3 and 3 to places at 5 and -5, the left squad
// takes the second place and the right one the first. In the second case the squad at 5 gets the
// place at 5, although it comes first in the list. With more places than squads, the last place
// stays empty.
TEST(SquadFormationTest, SquadsKeepTheirPlacesToEachOther) {
  struct Case {
    std::vector<FPVector2> positions, places;
    std::vector<std::size_t> expected;
  };
  const Case cases[] = {
      {{{-3, 0}, {3, 0}}, {{5, 0}, {-5, 0}}, {1, 0}},
      {{{4, 0}, {5, 0}, {6, 0}}, {{5, 0}, {0, 0}, {9, 0}}, {1, 0, 2}},
      {{{1, 1}, {2, 2}}, {{0, 0}, {0, 0}, {0, 0}}, {0, 1}},
  };
  for (const auto& [positions, places, expected] : cases) {
    std::vector<std::size_t> placeOf;
    MatchPlaces(positions, places, placeOf);
    EXPECT_EQ(placeOf, expected);
  }
}

std::shared_ptr<const AssetDatabase> MakeAssets() {
  auto assets = test::LoadAssets();
  // A vehicle with its own surface, so its paths can differ from a soldier's. Two tests below
  // refer to it by the name "Tank".
  assets->Load("Tank", R"({"type": "WheeledMovableData", "navMeshSurface": "Tank",
      "forwardMovement": {"moveMaxSpeed": 6, "moveAcceleration": 4, "moveDeceleration": 6, "rotationMaxSpeed": 60,
          "rotationDeceleration": 120, "minDecelerationSpeed": 1},
      "backwardMovement": {"moveMaxSpeed": 3, "moveAcceleration": 4, "moveDeceleration": 6, "rotationMaxSpeed": 60,
          "rotationDeceleration": 120, "minDecelerationSpeed": 1}})");
  return assets;
}

class SquadMovementTest : public ::testing::Test {
 protected:
  // The first tick runs before any test puts something into the frame.
  SquadMovementTest() { Advance(); }
  void Advance() { _simulation.Advance(frame); }
  // Has a place and the default rotation, which looks along z, and nothing else. Tests add the
  // components that matter to them.
  EntityRef Put(FPVector3 position) {
    const auto entity = frame.Create();
    frame.Set(entity, Transform3D{position, {}});
    return entity;
  }

 private:
  // Declared before frame, which is built from it, although that puts a private part between
  // protected ones.
  Simulation _simulation{std::make_shared<BattleRules>(MakeAssets()), {1, ToBytes(test::MakeConfig())}};

 protected:
  Frame frame{_simulation};
};

// Near its direction a vehicle turns by the speed it had, and the speed changes by 100 * 0.05 = 5.
// At 12 degrees and a speed of 10 it turns 0.5 and reaches 15; at 40 it turns 2 and brakes to 35.
// A soldier takes the full speed at once, so he turns 2, or just the 1 degree that is left.
TEST_F(SquadMovementTest, TurnRates) {
  HumanMovableData human;
  WheeledMovableData wheeled;
  human.forwardMovement = wheeled.forwardMovement = {.rotationMaxSpeed = 40, .rotationDeceleration = 100};
  struct Case {
    const MovableData& data;
    FP direction, speed;  // degrees, and degrees a second
    FP turned, newSpeed;
  };
  const Case cases[] = {
      {wheeled, 90, 0, 2, 40},  {wheeled, -90, 0, -2, -40},      {wheeled, 12, 0, 0, 5}, {wheeled, 12, 10, 0.5_fp, 15},
      {wheeled, 12, 40, 2, 35}, {wheeled, 0.5_fp, 4, 0.2_fp, 0}, {human, 12, 0, 2, 40},  {human, -1, 0, -1, -40},
  };
  for (const auto& [data, direction, speed, turned, newSpeed] : cases) {
    SCOPED_TRACE(ToString(direction) + " at " + ToString(speed));
    Transform3D transform;
    MovableStats stats;
    stats.lookDirection = RotateOnAngle({0, 1}, direction);
    stats.movement.rotationSpeed = speed;
    // No entity is needed to turn, so an empty one is passed.
    data.RotateToLookDirection({frame, {}, stats, transform});
    EXPECT_LT(Abs(transform.rotation.EulerAngles().y - turned), 0.05_fp);
    EXPECT_LT(Abs(stats.movement.rotationSpeed - newSpeed), 0.01_fp);
  }
}

// The base numbers are 1, so each result is its own factor. The factors differ, so a modifier that
// reached the wrong number would show.
TEST(MovementDataTest, GameModesChangeEachOfItsNumbers) {
  using enum NumericModifierKey;
  auto config = test::MakeConfig();
  config.GlobalBattleModifiers.NumericModifiers = {{MoveMaxSpeedModifier, 0, 2},
                                                   {AccelerationModifier, 0, 3},
                                                   {DecelerationModifier, 0, 4},
                                                   {RotationSpeedModifier, 0, 5}};
  Simulation simulation(std::make_shared<BattleRules>(MakeAssets()), {1, ToBytes(config)});
  const Frame frame(simulation);
  const MovementData data{.moveMaxSpeed = 1, .moveAcceleration = 1, .moveDeceleration = 1, .rotationMaxSpeed = 1};
  EXPECT_THAT((std::array{data.GetMaxSpeed(frame, {}), data.GetMoveAcceleration(frame), data.GetMoveDeceleration(frame),
                          data.GetRotationMaxSpeed(frame, {})}),
              ElementsAre(2, 3, 4, 5));
}

TEST_F(SquadMovementTest, SpeedsUpAndBrakes) {
  struct Data : WheeledMovableData {
    using MovableData::ChangeMoveSpeed;
  } data;
  data.forwardMovement = {.moveAcceleration = 20, .moveDeceleration = 40};
  data.backwardMovement = {.moveAcceleration = 10, .moveDeceleration = 30};
  struct Case {
    FP speed, desired, expected;
  };
  // Forward, a tick adds up to 20 * 0.05 = 1 or takes away 2. From 2 to -1 the speed ends at 0 in
  // this tick and doesn't change its sign. From 0 to -9 the step is 1.5, from the backward
  // deceleration; from -1 it is 0.5, from the backward acceleration. The last case doesn't
  // overshoot 1.25.
  for (const auto& [speed, desired, expected] :
       {Case{1, 3, 2}, Case{3, 0.5_fp, 1}, Case{2, -1, 0}, Case{0, -9, -1.5_fp}, Case{-1, -9, -1.5_fp},
        Case{1, 1.25_fp, 1.25_fp}}) {
    Transform3D transform;
    MovableStats stats;
    stats.movement.moveSpeed = speed;
    data.ChangeMoveSpeed({frame, {}, stats, transform}, desired);
    EXPECT_LT(Abs(stats.movement.moveSpeed - expected), 0.001_fp) << ToString(speed) << " to " << ToString(desired);
  }
}

// Units look along z. They can change their speed at once, so that it shows what they want, and hardly turn.
TEST_F(SquadMovementTest, ChoosesItsSpeed) {
  HumanMovableData human;
  WheeledMovableData wheeled;
  // 1000 * 0.05 = 50 a tick, far more than any speed here, so the wished speed is reached at once.
  const MovementData quick{
      .moveMaxSpeed = 8, .moveAcceleration = 1000, .moveDeceleration = 1000, .minDecelerationSpeed = 1};
  human.forwardMovement = wheeled.forwardMovement = wheeled.backwardMovement = quick;
  wheeled.backwardMovement.moveMaxSpeed = 3;
  auto heavy = wheeled;  // needs 1.6 to stop from 8, and loses 1 a tick
  heavy.forwardMovement.moveDeceleration = 20;
  const auto squad = frame.Create();
  // The leader is an entity of its own, which makes a unit that joins this squad a follower.
  frame.Set(squad, Squad{.leader = Put({})});

  enum Trait { kNone, kFollower, kBackward, kLast, kCorner, kBeforeFence };
  const struct {
    const char* name;
    const MovableData& data;
    FP speed, angle, distance;  // of its waypoint
    Trait trait;
    FP expected;
  } cases[] = {
      {"turns on the spot", human, 0, 30, 9, kNone, 0},
      {"crawls while he turns", human, 4, 30, 9, kNone, 1},
      {"walks", human, 0, 9, 9, kNone, 8},
      {"doesn't pass his waypoint", human, 4, 0, 0.1_fp, kNone, 2},
      {"keeps up", human, 4, 0, 2, kFollower, 8},
      {"hurries", human, 4, 0, 3.5_fp, kFollower, 11},
      {"runs", human, 4, 0, 9, kFollower, 14},
      {"drives", heavy, 8, 4, 9, kNone, 8},
      {"crawls while it turns", wheeled, 8, 11, 9, kNone, 1},
      {"passes a waypoint straight ahead", heavy, 8, 3, 1.5_fp, kNone, 8},
      {"brakes for one to the side", heavy, 8, 4, 1.5_fp, kNone, 7},
      {"brakes for its target", heavy, 8, 0, 1.5_fp, kLast, 7},
      {"slows down for a corner", wheeled, 8, 0, 4, kCorner, 4},
      {"but not yet", wheeled, 8, 0, 6, kCorner, 8},
      {"brakes where it would stop off the ground", heavy, 8, 0, 9, kBeforeFence, 7},
      {"reverses", wheeled, 0, 180, 9, kBackward, -3},
      {"slowly while it turns", wheeled, 0, 160, 9, kBackward, -1},
  };
  for (const auto& [name, data, speed, angle, distance, trait, expected] : cases) {
    // The fence lies around the origin. From z = -1.6, a vehicle that needs 1.6 to stop would end
    // in it. The other cases stand at x = 30, well away.
    const FPVector2 position{trait == kBeforeFence ? 0 : 30, -1.6_fp};
    const auto waypoint = position + RotateOnAngle({0, distance}, angle);
    const auto unit = Put(FPVector3::FromXZ(position));
    if (trait == kFollower) frame.Set(unit, Unit{.squad = squad});
    // The second waypoint lies 45 degrees aside of the first for a unit that looks along z. It is
    // there in each case, but counts only for the corner, through waypointCount.
    frame.Set(unit, PathFinder{.waypoints = {waypoint, waypoint + FPVector2{9, 9}},
                               .waypointCount = trait == kCorner ? 2 : 1});
    // Except in the case of the last leg, the target differs from the waypoint, so that the
    // waypoint is one on the way.
    MovableStats stats{.moveTarget = trait == kLast ? waypoint : FPVector2(),
                       .moveWaypoint = waypoint,
                       .movement = {speed, 1},
                       .state = State::Moving,
                       .moveBackward = trait == kBackward};
    // The returned place is of no interest, since the chosen speed is left in stats. Where heavy
    // has to brake, it gets from 8 to 7, as it loses 20 * 0.05 = 1.
    data.CalcNewPosition({frame, unit, stats, *frame.Get<Transform3D>(unit)});
    EXPECT_LT(Abs(stats.movement.moveSpeed - expected), 0.02_fp) << name << ": " << ToString(stats.movement.moveSpeed);
  }
}

TEST_F(SquadMovementTest, GroupsKeepTheirSpeedUnlessTheyLag) {
  // The squad and its only unit stand at the same place and march toward z = 60, so a greater z
  // means being ahead.
  const auto makeSquad = [&](FPVector3 position) {
    const auto squad = Put(position);
    const auto unit = Put(position);
    frame.Set(unit, Unit{.squad = squad});
    frame.Set(unit, Movable{.stats = {.moveTarget = {0, 60}}});
    frame.Set(squad,
              Squad{.leader = unit, .activeCommandPosition = {0, 0, 60}, .activeCommand = UnitCommand::MoveDefensive});
    return squad;
  };
  const auto leader = makeSquad({});
  const struct {
    FP z;  // its place is at -10, and the size of groups is 30
    bool isDisabled, isHeld;
  } cases[] = {{-40, false, true}, {-41, false, false}, {41, false, true}, {-10, true, false}};
  // At -40 the squad is 30 behind its place, which is still within the group's size, and keeps the
  // group's 3. At -41 it lags and may go faster. At 41 it is farther off, but ahead, so it stays
  // held. The last one stands in its place, and the switch alone lifts the limit.
  for (const auto& [z, isDisabled, isHeld] : cases) {
    const auto squad = makeSquad({0, 0, z});
    frame.Set(squad, SquadsGroup{.positionOffset = {0, -10}, .maxSpeed = 3, .leader = leader});
    frame.Globals<Globals>().minSpeedForGroupDisabled = isDisabled;
    EXPECT_EQ(TryGetMaxSpeedDependsOnPosition(frame, frame.Get<Squad>(squad)->leader),
              isHeld ? std::optional(FP(3)) : std::nullopt)
        << ToString(z);
  }
}

// Two squads look along z; the second one wants to stand 10 to the right of the first. The map ends at x = 64.
TEST_F(SquadMovementTest, FormationsFitTheGround) {
  // Both squads have this one unit as their leader, so a single position and target serve for the
  // two.
  const auto unit = Put({});
  frame.Set(unit, PathFinder{});
  frame.Set(unit, Movable{.assetMovable = {AssetIdOf("Tank")}});
  const EntityRef squads[] = {Put({}), Put({})};
  for (const auto squad : squads) {
    frame.Set(squad, Squad{.leader = unit});
    // Only the direction is given; CreateFormation has to find the offsets.
    frame.Set(squad, SquadsGroup{.direction = {0, 1}, .leader = squads[0]});
  }
  const struct {
    const char* name;
    FP x;
    FPVector2 place;
  } cases[] = {
      {"as it is", 30, {10, 0}},
      {"closer together", 56.5_fp, {7, 0}},
      {"turned", 60.1_fp, RotateOnAngle({4, 0}, -20)},
      {"the first cell of the spiral that is on the map", 66, {-8, 8}},
      {"nowhere", 2000, {4, 0}},
  };
  // From x = 56.5, a place 10 to the right would be at 66.5, beyond the edge, while 7 gives 63.5.
  // From 60.1 even 4 is too far, but turned by 20 degrees it reaches about 3.76 to the side, to
  // 63.86. At 66 the target itself is off the map, and (-8, 8) leads back to 58. At 2000 nothing
  // fits and the closest offset stays.
  for (const auto& [name, x, place] : cases) {
    const FPVector2 target{x, 30};
    frame.Get<Movable>(unit)->stats.moveTarget = target;
    // The unit moves along with the target, so that the way to it leads straight along z in each
    // case.
    frame.Get<Transform3D>(unit)->position = {x, 0, 0};
    CreateFormation(frame, squads[0], squads, target);
    // The first squad stands on the target itself, whatever happens to the others.
    EXPECT_EQ(frame.Get<SquadsGroup>(squads[0])->positionOffset, FPVector2()) << name;
    const auto found = frame.Get<SquadsGroup>(squads[1])->positionOffset;
    EXPECT_LT(Distance(found, place), 0.01_fp) << name << ": " << ToString(found);
  }
}

TEST_F(SquadMovementTest, FindsTheClosestPointsOfShapes) {
  auto aside = Shape3D::Sphere(3);
  aside.position = {0, 20, 0};
  Collider3D both{.shape = {.type = ShapeType::Compound}};
  // The parts live in the frame, not in the collider, which is why ClosestPoint needs the frame
  // too.
  frame.Allocate(both.parts).Add(Shape3D::Box({2, 2, 2}));
  frame.Allocate(both.parts).Add(aside);
  const struct {
    Collider3D collider;
    FPVector3 point, expected;
  } cases[] = {
      {{.shape = aside}, {10, 20, 0}, {3, 20, 0}},
      {{.shape = aside}, {1, 21, 0}, {1, 21, 0}},
      {both, {9, 1, -9}, {2, 1, -2}},
      {both, {0, 12, 0}, {0, 17, 0}},
      {{}, {5, 5, 5}, {}},
  };
  // A point inside a shape is its own closest point. For the two parts, the nearer one wins: from
  // a height of 12 the box ends 10 below, the sphere begins 5 above, at 17. A collider without a
  // shape gives the origin.
  for (const auto& [collider, point, expected] : cases)
    EXPECT_LT(Distance(ClosestPoint(frame, collider, point), expected), 0.01_fp) << ToString(point);
}

TEST_F(SquadMovementTest, ArrivesWhereItCanStand) {
  // From here on, ticks carry out the orders that the test puts into the units' stats.
  frame.Enable<MovableSystem>();
  struct Case {
    const char* data;
    FPVector2 from, to, end;
    bool isBackward = false;
  };
  // Beside the ways around the fence, there is a target behind a tank, which it reaches in
  // reverse, one beyond the edge at 64, which ends at the edge, and one 0.05 away, which is too
  // near to start for.
  const Case cases[] = {
      {"Units/Soldier/Movement", {0, -10}, {0, 10}, {0, 10}},  // there is a fence in between
      {"Tank", {1, -10}, {1, 10}, {1, 10}},
      {"Tank", {20, 0}, {20, -12}, {20, -12}, true},
      {"Tank", {20, 0}, {-15, 0}, {-15, 0}},
      {"Units/Soldier/Movement", {20, 40}, {20, 900}, {20, 64}},
      {"Units/Soldier/Movement", {20, 40}, {20.05_fp, 40}, {20, 40}},
  };
  for (const auto& [data, from, to, end, isBackward] : cases) {
    SCOPED_TRACE(std::string(data) + " to " + ToString(to));
    const auto unit = Put(FPVector3::FromXZ(from));
    frame.Set(unit, PathFinder{});
    frame.Set(unit, Steering{});
    frame.Set(unit, Movable{.assetMovable = {AssetIdOf(data)}});
    // Wished speeds are multiplied by this factor, so it has to be set for the full speed.
    frame.Get<Movable>(unit)->stats.movement.moveSpeedMaxFactor = 1;
    // Lets the unit be set up and come to rest before it gets its order.
    Advance();
    TrySetMoveTarget(frame, unit, FPVector3::FromXZ(to));
    TrySetMoveTarget(frame, unit, FPVector3::FromXZ(to));  // the same order again changes nothing
    int ticks = 0;
    // A tick must pass before the first look at IsMoving(), since an order takes effect in Update.
    do {
      Advance();
      const auto position = frame.Get<Transform3D>(unit)->position.XZ();
      // Checked in each tick, not just at the end, so a unit that cuts through the fence is caught
      // on its way.
      EXPECT_FALSE((FPBounds2{{0, 0}, {4.5_fp, 0.5_fp}}.Contains(position)));
    } while (frame.Get<Movable>(unit)->stats.IsMoving() && ++ticks < 500);
    EXPECT_LT(ticks, 500);
    // Arrival counts from a distance of 1, so the unit may stop that far from the target; the rest
    // is tolerance.
    EXPECT_LT(Distance(frame.Get<Transform3D>(unit)->position.XZ(), end), 1.1_fp);
    EXPECT_FALSE(frame.Get<PathFinder>(unit)->isActive);
    // A tank that had turned around for its way would look along negative z now.
    if (isBackward) EXPECT_GT(frame.Get<Transform3D>(unit)->Forward().z, 0.9_fp);
    // The next unit shouldn't meet this one.
    frame.Destroy(unit);
  }
}

TEST_F(SquadMovementTest, FindsRoom) {
  // A free place is kept as it is, but its height becomes 0.
  EXPECT_EQ(FindFreeSpawnPoint(frame, {3, 5, 7}), (FPVector3{3, 0, 7}));
  frame.Set(Put({0, 0, 0}), AvoidanceObstacle{1});
  // The asked place is taken, so the search goes 8 to the side. When that is taken too, it turns
  // by 60 degrees on the same circle: 8 * cos 60 = 4 and 8 * sin 60 = 6.928.
  EXPECT_EQ(FindFreeSpawnPoint(frame, {}), (FPVector3{8, 0, 0}));
  frame.Set(Put({8, 0, 0}), AvoidanceObstacle{1});
  EXPECT_LT(Distance(FindFreeSpawnPoint(frame, {}), {4, 0, 6.928_fp}), 0.01_fp);
  frame.Set(Put({0, 0, 0}), AvoidanceObstacle{500});
  // With no room anywhere, the asked place comes back instead of a failure, so callers get a place
  // in either case.
  EXPECT_EQ(FindFreeSpawnPoint(frame, {1, 0, 1}), (FPVector3{1, 0, 1})) << "the map is full";
  // Number 1 of 4 points on a circle is a quarter turn on from number 0, here 2 along z from the
  // middle.
  EXPECT_LT(Distance(GetPointInRadius(1, 4, {1, 1, 1}, 2), {1, 1, 3}), 0.01_fp);
}

TEST_F(SquadMovementTest, FindsClusters) {
  // The last two are exactly 5 apart, which still joins them. The empty entry belongs to no
  // cluster, and so the sizes add up to 4, not 5.
  const std::vector<EntityRef> entities = {Put({0, 0, 0}), Put({3, 0, 0}), {}, Put({20, 0, 0}), Put({25, 0, 0})};
  SimEntityClusterization clusters;
  clusters.GenerateClusters(frame, entities, 5);
  std::vector<std::size_t> sizes;
  for (std::size_t i = 0; i < clusters.ClustersCount(); ++i) sizes.push_back(clusters[i].size());
  EXPECT_THAT(sizes, ElementsAre(2, 2));
}

}  // namespace
}  // namespace game::simulation
