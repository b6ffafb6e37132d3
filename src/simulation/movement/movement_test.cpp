#include <gmock/gmock.h>

#include "platform/lockstep/navigation/navigation_system.h"
#include "platform/lockstep/transform.h"
#include "simulation/model/math.h"
#include "simulation/movement/formations.h"
#include "simulation/movement/movable_data.h"
#include "simulation/movement/movable_system.h"
#include "simulation/movement/position_utils.h"
#include "simulation/spatial/clusters.h"
#include "simulation/test_battle.h"

namespace game::simulation {
namespace {

using ::testing::ElementsAre;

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
    std::vector<FPVector2> places(expected.size(), {9, 9});
    GenerateFormation(type, 2, places);
    EXPECT_EQ(places, expected) << static_cast<int>(type);
  }
  EXPECT_EQ(GetPositionInSpiral(0), (FPVector2{0, -1}));
  EXPECT_EQ(GetPositionInSpiral(8), (FPVector2{-1, -2}));
}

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
  assets->Load("Tank", R"({"type": "WheeledMovableData", "navMeshSurface": "Tank",
      "forwardMovement": {"moveMaxSpeed": 6, "moveAcceleration": 4, "moveDeceleration": 6, "rotationMaxSpeed": 60,
          "rotationDeceleration": 120, "minDecelerationSpeed": 1},
      "backwardMovement": {"moveMaxSpeed": 3, "moveAcceleration": 4, "moveDeceleration": 6, "rotationMaxSpeed": 60,
          "rotationDeceleration": 120, "minDecelerationSpeed": 1}})");
  return assets;
}

class SquadMovementTest : public ::testing::Test {
 protected:
  SquadMovementTest() { Advance(); }
  void Advance() { _simulation.Advance(frame); }
  EntityRef Put(FPVector3 position) {
    const auto entity = frame.Create();
    frame.Set(entity, Transform3D{position, {}});
    return entity;
  }

 private:
  Simulation _simulation{std::make_shared<BattleRules>(MakeAssets()), {1, ToBytes(test::MakeConfig())}};

 protected:
  Frame frame{_simulation};
};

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
    data.RotateToLookDirection({frame, {}, stats, transform});
    EXPECT_LT(Abs(transform.rotation.EulerAngles().y - turned), 0.05_fp);
    EXPECT_LT(Abs(stats.movement.rotationSpeed - newSpeed), 0.01_fp);
  }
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

TEST_F(SquadMovementTest, ArrivesWhereItCanStand) {
  frame.Enable<MovableSystem>();
  struct Case {
    const char* data;
    FPVector2 from, to, end;
    bool isBackward = false;
  };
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
    frame.Get<Movable>(unit)->stats.movement.moveSpeedMaxFactor = 1;
    Advance();
    TrySetMoveTarget(frame, unit, FPVector3::FromXZ(to));
    TrySetMoveTarget(frame, unit, FPVector3::FromXZ(to));  // the same order again changes nothing
    int ticks = 0;
    do {
      Advance();
      const auto position = frame.Get<Transform3D>(unit)->position.XZ();
      EXPECT_FALSE((FPBounds2{{0, 0}, {4.5_fp, 0.5_fp}}.Contains(position)));
    } while (frame.Get<Movable>(unit)->stats.IsMoving() && ++ticks < 500);
    EXPECT_LT(ticks, 500);
    EXPECT_LT(Distance(frame.Get<Transform3D>(unit)->position.XZ(), end), 1.1_fp);
    EXPECT_FALSE(frame.Get<PathFinder>(unit)->isActive);
    if (isBackward) EXPECT_GT(frame.Get<Transform3D>(unit)->Forward().z, 0.9_fp);
    frame.Destroy(unit);
  }
}

TEST_F(SquadMovementTest, FindsRoom) {
  EXPECT_EQ(FindFreeSpawnPoint(frame, {3, 5, 7}), (FPVector3{3, 0, 7}));
  frame.Set(Put({0, 0, 0}), AvoidanceObstacle{1});
  EXPECT_EQ(FindFreeSpawnPoint(frame, {}), (FPVector3{8, 0, 0}));
  frame.Set(Put({8, 0, 0}), AvoidanceObstacle{1});
  EXPECT_LT(Distance(FindFreeSpawnPoint(frame, {}), {4, 0, 6.928_fp}), 0.01_fp);
  frame.Set(Put({0, 0, 0}), AvoidanceObstacle{500});
  EXPECT_EQ(FindFreeSpawnPoint(frame, {1, 0, 1}), (FPVector3{1, 0, 1})) << "the map is full";
  EXPECT_LT(Distance(GetPointInRadius(1, 4, {1, 1, 1}, 2), {1, 1, 3}), 0.01_fp);
}

TEST_F(SquadMovementTest, FindsClusters) {
  const std::vector<EntityRef> entities = {Put({0, 0, 0}), Put({3, 0, 0}), {}, Put({20, 0, 0}), Put({25, 0, 0})};
  SimEntityClusterization clusters;
  clusters.GenerateClusters(frame, entities, 5);
  std::vector<std::size_t> sizes;
  for (std::size_t i = 0; i < clusters.ClustersCount(); ++i) sizes.push_back(clusters[i].size());
  EXPECT_THAT(sizes, ElementsAre(2, 2));
}

}  // namespace
}  // namespace game::simulation
