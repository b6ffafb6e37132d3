/*
 * Checks the quad tree against a plain walk over all positions, and pins down the exact order of
 * its results and that of the merge sort. The random test has a fixed seed, so each run sees the
 * same positions.
 */
#include <gmock/gmock.h>

#include "platform/lockstep/math/random.h"
#include "simulation/spatial/merge_sort.h"
#include "simulation/spatial/quad_tree.h"

namespace game::simulation {
namespace {

using ::testing::ElementsAre;
using ::testing::UnorderedElementsAreArray;

// Center and extents, so it reaches from -64 to 64 on both axes.
constexpr FPBounds2 kMap{{0, 0}, {64, 64}};

TEST(QuadTreeTest, FindsWhatAWalkOverAllFinds) {
  Random random(7);
  QuadTree<int> tree(8, 5);
  // One tree serves all rounds, so anything that Reset left behind would show up as a wrong find.
  for (int round = 0; round < 5; ++round) {
    std::vector<FPVector2> positions(400);
    tree.Reset(kMap);
    for (int i = 0; i < 400; ++i) {
      auto& position = positions[static_cast<std::size_t>(i)];
      position.x = random.Next(FP(-64), FP(64));
      position.y = random.Next(FP(-64), FP(64));
      tree.Insert(i, position);
    }
    for (int i = 0; i < 50; ++i) {
      const Circle circle{positions[static_cast<std::size_t>(i)], random.Next(FP(0), FP(40))};
      std::vector<int> expected;
      // Leaves out every third item, as the filter below does.
      for (int j = 0; j < 400; ++j)
        if (j % 3 && circle.Contains(positions[static_cast<std::size_t>(j)])) expected.push_back(j);
      std::vector<int> found;
      tree.GetItemsInRadius(circle, found, [](int item) { return item % 3 != 0; });
      EXPECT_THAT(found, UnorderedElementsAreArray(expected));
    }
  }
}

// A quadrant keeps what it has when it splits; of its parts the one with the lowest y and then x comes first, and takes
// what lies on an edge.
TEST(QuadTreeTest, HasOneOrder) {
  QuadTree<char> tree(1, 2);
  std::vector<char> found;
  // A search before the first Reset finds nothing. As results are added to the list, a find here
  // would break the last check.
  tree.GetItemsInRadius({{0, 0}, 100}, found);
  tree.Reset(kMap);
  tree.Insert('a', {60, 60});
  tree.Insert('b', {10, 10});
  tree.Insert('c', {-10, 10});
  tree.Insert('d', {10, -10});
  tree.Insert('e', {0, 0});
  // Within the circle but outside the map, so only the bounds keep it out.
  tree.Insert('x', {65, 0});
  tree.GetItemsInRadius({{0, 0}, 100}, found);
  EXPECT_THAT(found, ElementsAre('a', 'e', 'd', 'c', 'b'));
}

TEST(MergeSortTest, ReversesEquals) {
  // Each pair of characters is a key and a name. The last case sorts 1y to the front and turns 2x
  // and 2z round.
  const std::pair<std::string, std::string> cases[] = {
      {"", ""}, {"2x", "2x"}, {"1a1b", "1b1a"}, {"1a1b1c1d", "1d1c1b1a"}, {"1a1b1c", "1c1b1a"}, {"2x1y2z", "1y2z2x"}};
  struct Element {
    char key, name;
  };
  for (const auto& [text, sorted] : cases) {
    std::vector<Element> elements;
    for (std::size_t i = 0; i < text.size(); i += 2) elements.push_back({text[i], text[i + 1]});
    MergeSort(std::span(elements), [](Element a, Element b) { return a.key < b.key; });
    std::string result;
    for (const auto& [key, name] : elements) result.append({key, name});
    EXPECT_EQ(result, sorted);
  }
}

}  // namespace
}  // namespace game::simulation
