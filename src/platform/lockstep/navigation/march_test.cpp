/*
 * Runs whole marches tick by tick and judges them by what the units' components say. One march
 * meets a gate that is closed at first and is repeated from a snapshot, one winds between walls,
 * and one has 3000 units that wait for paths at once. Each frame is made from its simulation and
 * then advanced by it.
 */
#include <gmock/gmock.h>

#include <set>

#include "platform/testing/march_game.h"

namespace game::lockstep {
namespace {

using test::Marcher;

TEST(MarchTest, UnitsComeToWhereTheyAreSent) {
  const Simulation::Log log = [](Severity, const std::string& text) { ADD_FAILURE() << text; };
  const auto rules = std::make_shared<test::MarchRules>();
  Simulation simulation(rules, test::StartMarch(1), log);
  Frame frame(simulation);
  const auto advanceTo = [&](int tick) {
    while (frame.Number() < tick) simulation.Advance(frame);
    std::vector<bool> sides;
    for (auto [entity, marcher, transform] : frame.Filter<Marcher, Transform3D>())
      sides.push_back(transform.position.z > 0);
    return sides;
  };
  const auto countFailures = [&] {
    int failures = 0;
    for (auto [entity, marcher] : frame.Filter<Marcher>()) failures += marcher.failures;
    return failures;
  };

  // While the gate is closed, nobody finds a way to the other side.
  const auto sides = advanceTo(1);
  EXPECT_EQ(advanceTo(300), sides);
  const auto failures = countFailures();
  EXPECT_GT(failures, 0);
  // Taken at tick 300, so that the second simulation has to repeat the other 700 ticks, in which
  // units change sides.
  const auto saved = simulation.Save(frame);
  EXPECT_NE(advanceTo(1000), sides);
  EXPECT_EQ(countFailures(), failures);
  for (auto [entity, marcher] : frame.Filter<Marcher>()) {
    EXPECT_GT(marcher.arrivals, 0);
    EXPECT_GE(marcher.ticksInZones, marcher.entered);
    // A unit is in one zone at most, so its entries are ahead of its exits by one or none.
    EXPECT_TRUE(marcher.entered == marcher.left || marcher.entered == marcher.left + 1);
  }

  // Another device that goes on from a snapshot sees the same.
  Simulation other(rules, test::StartMarch(1), log);
  Frame restored(other);
  other.Load(restored, saved);
  while (restored.Number() < 1000) other.Advance(restored);
  EXPECT_EQ(restored.CalculateChecksum(), frame.CalculateChecksum());
}

// Walls that leave a gap at their left and right ends in turn.
MapGeometry Serpentine(std::int32_t size) {
  MapGeometry map{.size = size, .navMeshes = {{.name = "Human"}}};
  // With a size of 64 the walls stand at z = -28, -24 and so on to 28, those at multiples of 8
  // moved right and the others left. The size must be divisible by 8, or no z is such a multiple.
  for (std::int32_t z = -size / 2 + 4; z < size / 2; z += 4)
    map.colliders.push_back({.shape = Shape3D::Box({size / 2, 1, 0.25_fp}), .position = {z % 8 == 0 ? 4 : -4, 1, z}});
  return map;
}

TEST(MarchTest, LongWaysAreSearchedInParts) {
  Simulation simulation(std::make_shared<test::MarchRules>(&Serpentine), test::StartMarch(1, 64, 20));
  Frame frame(simulation);
  std::set<int> onLongWays;
  while (frame.Number() < 6000) {
    simulation.Advance(frame);
    // Waypoints that stop short of the target mark a way that is searched in parts.
    for (auto [entity, finder] : frame.Filter<PathFinder>())
      if (finder.waypointCount > 0 && !finder.endsAtTarget) onLongWays.insert(entity.index);
  }
  EXPECT_GT(onLongWays.size(), 10);
  for (auto [entity, marcher] : frame.Filter<Marcher>()) {
    EXPECT_EQ(marcher.failures, 0);
    EXPECT_GT(marcher.arrivals, 0);
  }
}

TEST(MarchTest, SearchesTakeTurns) {
  Simulation simulation(std::make_shared<test::MarchRules>(), test::StartMarch(1, 256, 3000));
  Frame frame(simulation);
  std::set<int> answered;
  for (; answered.size() < 3000; simulation.Advance(frame)) {
    const auto before = answered.size();
    for (auto [entity, finder, marcher] : frame.Filter<PathFinder, Marcher>())
      if (finder.waypointCount > 0 || marcher.arrivals + marcher.failures > 0) answered.insert(entity.index);
    EXPECT_LT(answered.size() - before, 1500);
    // Ends the test when some unit gets no answer; the loop would otherwise go on.
    ASSERT_LT(frame.Number(), 50);
    // Units that ask for a path in every tick don't keep others waiting.
    for (auto [entity, finder] : frame.Filter<PathFinder>())
      if (entity.index % 10 == 0 && finder.isActive) finder.SetTarget(finder.target, finder.mesh);
  }
}

}  // namespace
}  // namespace game::lockstep
