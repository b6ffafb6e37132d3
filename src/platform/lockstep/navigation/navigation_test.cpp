/*
 * Tests path search, mesh queries and avoidance on small maps, most of them drawn as text. Found
 * paths are held against a slow, independent search over the corners of the drawing, and shared
 * searches against single ones. The avoidance tests walk units tick by tick and check their
 * distances on the way as well as where they end. Random maps come from fixed seeds, so a failure
 * can be repeated.
 */
#include <gmock/gmock.h>

#include "platform/lockstep/math/random.h"
#include "platform/lockstep/navigation/avoidance.h"
#include "platform/lockstep/navigation/path_search.h"

namespace game::lockstep {
namespace {

// A map drawn by hand: '.' is ground, '#' is closed, a digit is a region. The first row lies at the top.
NavMesh Draw(std::span<const std::string> rows) {
  const Grid grid{{}, 16, static_cast<int>(rows[0].size()), static_cast<int>(rows.size())};
  std::vector<Area> cells;
  // Cells are listed from the bottom row up, so y grows upwards while the text reads downwards.
  // With 3 rows of 5, the top left character becomes cell 10.
  for (auto row = rows.rbegin(); row != rows.rend(); ++row)
    for (const char c : *row) cells.push_back(c == '.' ? Area::Ground() : c == '#' ? Area() : Area::Region(c - '0'));
  return NavMesh("test", grid, cells);
}

// Paths don't include their start, so it is passed separately. An empty path has length 0.
FP LengthOf(FPVector2 from, std::span<const FPVector2> path) {
  FP length;
  for (const auto corner : path) {
    length += Distance(from, corner);
    from = corner;
  }
  return length;
}

// Whether a line keeps to open cells and their borders: looked up in small steps.
bool IsOpenLine(const std::vector<std::string>& rows, FPVector2 from, FPVector2 to) {
  // Keeps the steps below a sixteenth of a cell: a distance of 3.5 gives 3 * 16 + 16 = 64 steps.
  // The added 16 also keep the divisor above zero when both points are the same.
  const int steps = Distance(from, to).ToInt() * 16 + 16;
  const auto isOpen = [&](FP x, FP y) {
    // Rows count from the top and y from the bottom: of 12 rows, y = 0.5 lies in row 11. An index
    // below zero wraps to a huge one and fails the range check.
    const auto row = static_cast<std::size_t>(static_cast<int>(rows.size()) - 1 - y.ToInt());
    const auto column = static_cast<std::size_t>(x.ToInt());
    return row < rows.size() && column < rows[0].size() && rows[row][column] == '.';
  };
  for (int i = 0; i <= steps; ++i) {
    const auto [x, y] = from + (to - from) * FP(i) / steps;
    const auto near = 0.02_fp;
    // Probes the four diagonal neighbours of the point, and one open one is enough. A line along a
    // wall or past its corner thus counts as open, though its points lie on a border.
    if (!isOpen(x - near, y - near) && !isOpen(x - near, y + near) && !isOpen(x + near, y - near) &&
        !isOpen(x + near, y + near))
      return false;
  }
  return true;
}

// The shortest way over all corners that see each other.
FP ShortestLength(const std::vector<std::string>& rows, FPVector2 from, FPVector2 to) {
  // Index 0 is the start and index 1 the target; the search below relies on that.
  std::vector<FPVector2> points{from, to};
  const auto isOpen = [&](int x, int y) {
    return y >= 0 && x >= 0 && y < static_cast<int>(rows.size()) && x < static_cast<int>(rows[0].size()) &&
           rows[rows.size() - 1 - static_cast<std::size_t>(y)][static_cast<std::size_t>(x)] == '.';
  };
  // Only points with exactly three open cells around them are added, the outer corners of
  // obstacles, because a shortest way bends nowhere else.
  for (int y = 1; y < static_cast<int>(rows.size()); ++y)
    for (int x = 1; x < static_cast<int>(rows[0].size()); ++x)
      if (isOpen(x, y) + isOpen(x - 1, y) + isOpen(x, y - 1) + isOpen(x - 1, y - 1) == 3) points.push_back({x, y});
  // Dijkstra's algorithm without a queue, which is fast enough for so few points. kMax marks
  // points that haven't been reached.
  std::vector<FP> lengths(points.size(), FP::kMax);
  std::vector<bool> done(points.size());
  lengths[0] = 0;
  for (;;) {
    std::size_t next = points.size();
    for (std::size_t i = 0; i < points.size(); ++i)
      if (!done[i] && lengths[i] != FP::kMax && (next == points.size() || lengths[i] < lengths[next])) next = i;
    // Ends when the target is the nearest point left, as its length is final then, or when nothing
    // more can be reached, in which case the length is still kMax.
    if (next == points.size() || next == 1) return lengths[1];
    done[next] = true;
    // The line is walked only for a point that would gain by it, since that is the costly part.
    for (std::size_t i = 0; i < points.size(); ++i)
      if (const auto length = lengths[next] + Distance(points[next], points[i]); !done[i] && length < lengths[i])
        if (IsOpenLine(rows, points[next], points[i])) lengths[i] = length;
  }
}

TEST(PathSearchTest, FindsTheShortestWay) {
  Random random(7);
  for (int round = 0; round < 60; ++round) {
    std::vector<std::string> rows(12, std::string(14, '.'));
    const int obstacles = random.Next(3, 14);
    for (int i = 0; i < obstacles; ++i) {
      const int x = random.Next(0, 13);
      const int y = random.Next(0, 11);
      const int width = random.Next(1, 5);
      const int height = random.Next(1, 4);
      // Obstacles that stick out over the edge of the map are cut off there.
      for (int a = y; a < std::min(12, y + height); ++a)
        for (int b = x; b < std::min(14, x + width); ++b)
          rows[static_cast<std::size_t>(a)][static_cast<std::size_t>(b)] = '#';
    }
    // Ways don't squeeze through between cells that touch at a corner, which the comparison can't tell.
    for (std::size_t y = 1; y < rows.size(); ++y)
      for (std::size_t x = 1; x < rows[0].size(); ++x)
        if (rows[y][x] == rows[y - 1][x - 1] && rows[y][x - 1] == rows[y - 1][x] && rows[y][x] != rows[y][x - 1])
          rows[y][x] = rows[y][x - 1] = '#', x = 0, y = 1;
    const auto mesh = Draw(rows);
    PathSearch search(mesh);
    for (int i = 0; i < 10; ++i) {
      // Half of the ends lie on the borders of cells, as the places of units that have gone around a corner do.
      const auto draw = [&](int size) {
        // Even rounds draw multiples of a half: 7 gives 3.5, within a cell, and 8 gives 4, on a
        // border.
        return i % 2 ? random.Next(FP(0), FP(size)) : FP(random.Next(0, 2 * size)) / 2;
      };
      FPVector2 from, to;
      from.x = draw(14);
      from.y = draw(12);
      to.x = draw(14);
      to.y = draw(12);
      // A radius of 0 accepts points on the border of open ground, which Contains would turn down.
      if (!mesh.FindNearest(from, 0, {}).found || !mesh.FindNearest(to, 0, {}).found) continue;
      const auto path = search.Find(from, to, {});
      const auto expected = ShortestLength(rows, from, to);
      std::string text = ToString(from) + " -> " + ToString(to);
      for (const auto& p : path) text += " " + ToString(p);
      for (const auto& row : rows) text += "\n" + row;
      // No path may be found exactly where the comparison finds none either.
      ASSERT_EQ(path.empty(), expected == FP::kMax) << text;
      if (!path.empty()) {
        // Lengths are compared rather than corners, as two different ways can be equally short.
        // The margin leaves room for rounding.
        ASSERT_LT(Abs(LengthOf(from, path) - expected), 0.05_fp) << ToString(expected) << text;
      }
    }
  }
}

TEST(PathSearchTest, NeighboursGoAroundTheSameCorners) {
  // Two rooms with long walls between them, and many small obstacles.
  Random random(3);
  std::vector<std::string> rows(60, std::string(60, '.'));
  // The upper wall leaves columns 55 to 59 open and the lower one 0 to 4, so a way from top to
  // bottom has to cross the map between them.
  for (std::size_t x = 0; x < 55; ++x) rows[20][x] = rows[40][59 - x] = '#';
  for (int i = 0; i < 120; ++i) {
    // Even rows and columns leave a free cell between any two obstacles. Openings may narrow but
    // can't close, so a way exists for each pair of points on open ground.
    const auto y = 2 * static_cast<std::size_t>(random.Next(0, 30));
    const auto x = 2 * static_cast<std::size_t>(random.Next(0, 30));
    rows[y][x] = '#';
  }
  const auto mesh = Draw(rows);
  PathSearch search(mesh);
  int steps = 0;
  int allSteps = 0;
  for (int i = 0; i < 200; ++i) {
    // Half of them stand in a row, as units do.
    const auto draw = [&](int min) {
      return i % 2 ? random.Next(FP(min), FP(min + 10)) : FP(random.Next(min, min + 10));
    };
    FPVector2 from, to;
    from.x = draw(10);
    from.y = draw(45);
    to.x = draw(30);
    to.y = draw(5);
    if (!mesh.Contains(from, {}) || !mesh.Contains(to, {})) continue;
    // Measured right away, before the same object searches again. Steps likewise is read directly
    // after the search that it belongs to.
    const auto shortest = LengthOf(from, search.Find(from, to, {}));
    allSteps += search.Steps();
    const auto path = search.FindAlike(from, to, {});
    steps += search.Steps();
    // A shared way may be a detour, but less than a quarter longer than the shortest one.
    EXPECT_LT(LengthOf(from, path), shortest * 1.25_fp);
    EXPECT_EQ(path.back(), to);
    auto last = from;
    for (const auto corner : path) {
      EXPECT_TRUE(IsOpenLine(rows, last, corner));
      last = corner;
    }
  }
  // What the sharing has to gain: if the single searches take 10,000 steps together, these must
  // stay below 2,000.
  EXPECT_LT(steps * 5, allSteps);
}

TEST(PathSearchTest, NeighboursBehindAWallGoTheirOwnWay) {
  const std::vector<std::string> rows{
      "................................................................",
      "###############################################################.",
      "................................................................",
  };
  std::vector<std::string> tall;
  // Row 20 from the top is the wall, which lies between y = 19 and y = 20 and is open only in the
  // last column.
  for (int i = 0; i < 40; ++i) tall.push_back(rows[i < 20 ? 0 : i < 21 ? 1 : 2]);
  const auto mesh = Draw(tall);
  PathSearch search(mesh);
  const FPVector2 target{4, 17};
  // The start above the wall has to go around its far end: two corners and the target. The second
  // start is only three away but sees the target, so it must not be led along the first one's way.
  EXPECT_EQ(search.FindAlike({1, 21}, target, {}).size(), 3);
  EXPECT_EQ(search.FindAlike({1, 18}, target, {}).size(), 1);
}

TEST(NavMeshTest, KnowsItsGround) {
  const std::vector<std::string> rows{
      "....#",
      "..#0#",  // a region of its own
      "....#",
  };
  const auto mesh = Draw(rows);
  const struct {
    FPVector2 point;
    bool isOn, isOnWithRegion;
    FPVector2 nearest, movedInto;  // from (0.5, 1.5), with the region closed
  } cases[] = {
      {{0.5_fp, 0.5_fp}, true, true, {0.5_fp, 0.5_fp}, {0.5_fp, 0.5_fp}},
      {{1, 1}, true, true, {1, 1}, {1, 1}},                         // between open cells
      {{2, 1.5_fp}, false, false, {2, 1.5_fp}, {2, 1.5_fp}},        // the border of a closed one
      {{2.25_fp, 1.5_fp}, false, false, {2, 1.5_fp}, {2, 1.5_fp}},  //
      {{3.5_fp, 1.75_fp}, false, true, {3.5_fp, 2}, {3.5_fp, 2}},   //
      {{0, 0}, false, false, {0, 0}, {0, 0}},                       // the corner of the map
      {{4.75_fp, 1.25_fp}, false, false, {4, 1}, {4, 1}},           //
      {{40, 1.5_fp}, false, false, {0, 0}, {2, 1.5_fp}},            // too far away
      {{FP::kMax, FP::kMin}, false, false, {0, 0}, {4, 0}},         //
  };
  RegionMask open;
  open.Set(0, true);
  for (const auto& [point, isOn, isOnWithRegion, nearest, movedInto] : cases) {
    const auto text = ToString(point);
    EXPECT_EQ(mesh.Contains(point, {}), isOn) << text;
    EXPECT_EQ(mesh.Contains(point, open), isOnWithRegion) << text;
    // For (40, 1.5) there is no ground within 1, so the position stays at its default (0, 0),
    // while MoveInto still goes straight on to the closed cell at (2, 1.5).
    const auto found = mesh.FindNearest(point, 1, {});
    EXPECT_EQ(found.position, nearest) << text;
    // A cell is given only where the point itself is on the mesh, not where it had to be
    // corrected.
    EXPECT_EQ(found.cell >= 0, found.found && nearest == point) << text;
    EXPECT_EQ(mesh.MoveInto({0.5_fp, 1.5_fp}, point, 1, {}), movedInto) << text;
  }
}

TEST(PathSearchTest, RegionsOpenShorterWays) {
  const std::vector<std::string> rows{
      "......", ".####.", ".#.01.", ".####.", "......",
  };
  const auto mesh = Draw(rows);
  PathSearch search(mesh);
  const FPVector2 inside{2.5_fp, 2.5_fp};
  const FPVector2 outside{5.5_fp, 2.5_fp};
  RegionMask open;
  EXPECT_TRUE(search.Find(outside, inside, open).empty());
  open.Set(0, true);
  // Region 1 still closes the passage, so opening region 0 alone isn't enough.
  EXPECT_TRUE(search.Find(outside, inside, open).empty());
  open.Set(1, true);
  EXPECT_THAT(search.Find(outside, inside, open), ::testing::ElementsAre(inside));
  // The target lies in a closed cell. Unlike the navigation system's FindPath, Find doesn't move
  // it to the nearest ground.
  EXPECT_TRUE(search.Find(outside, {3.5_fp, 1.5_fp}, open).empty());
}

TEST(AvoidanceTest, WalkersPassEachOther) {
  // Where two start and how far they want to go; the second one can be slower.
  const struct {
    FPVector2 starts[2], ways[2];
    FP speeds[2];
  } cases[] = {
      {{{0, 0}, {12, 0}}, {{12, 0}, {-12, 0}}, {0.2_fp, 0.2_fp}},        // head-on
      {{{0, 0}, {12, 0.25_fp}}, {{12, 0}, {-12, 0}}, {0.2_fp, 0.2_fp}},  //
      {{{0, 0}, {6, -5}}, {{12, 0}, {0, 12}}, {0.2_fp, 0.2_fp}},         // crossing
      {{{0, 0}, {3, 0}}, {{12, 0}, {12, 0}}, {0.2_fp, 0.05_fp}},         // overtaking
      {{{0, 0}, {6, 0.1_fp}}, {{12, 0}, {0, 0}}, {0.2_fp, 0}},           // past a unit that stands
  };
  const NavMesh plain({}, {.size = 64});
  int number = 0;
  for (const auto& [starts, ways, speeds] : cases) {
    ++number;
    RoundObstacle walkers[] = {{starts[0], {}, 0.5_fp}, {starts[1], {}, 0.5_fp}};
    // Enough ticks to arrive: 12 at a speed of 0.05 takes 240 of them, without detours.
    for (int tick = 0; tick < 400; ++tick) {
      // Both steps are worked out before either unit moves, so that neither reacts to a place the
      // other has only just reached.
      FPVector2 steps[2];
      for (int i = 0; i < 2; ++i) {
        const auto way = starts[i] + ways[i] - walkers[i].position;
        const auto next = KeepClear(walkers[i], way, speeds[i], {&walkers[1 - i], 1}, plain, {});
        // The direction may be as long as the whole remaining way. It is cut to the speed, but a
        // shorter rest is walked in full, so the unit arrives exactly.
        steps[i] = next.Length() <= speeds[i] ? next : next.Normalized() * speeds[i];
      }
      // The velocity is set first and then added to the position, so the other unit sees it in the
      // next tick.
      for (int i = 0; i < 2; ++i) walkers[i].position += walkers[i].velocity = steps[i];
      // Touching would be at 1, the sum of the radii; a slight overlap is let pass.
      ASSERT_GT(Distance(walkers[0].position, walkers[1].position), 0.8_fp) << number << " " << tick;
    }
    for (int i = 0; i < 2; ++i) EXPECT_LT(Distance(walkers[i].position, starts[i] + ways[i]), 0.01_fp);
  }
}

TEST(AvoidanceTest, DetoursKeepToTheMeshAndOutOfWhatIsSolid) {
  std::vector<std::string> rows(14, std::string(20, '.'));
  // The two closed rows are the last and so the bottom of the map, which puts the edge of the
  // ground at y = 2. The first case's obstacle reaches from 1.4 to 3.4 and leaves no way below it.
  rows.resize(16, std::string(20, '#'));
  const auto mesh = Draw(rows);
  const struct {
    const char* name;
    FPVector2 start, target;
    RoundObstacle other;
  } cases[] = {
      {"the nearer way round is walled up", {1, 2.2_fp}, {19, 2.2_fp}, {{6, 2.4_fp}, {}, 1}},
      {"from its rim", {7.5_fp, 9}, {19, 9}, {{10, 9}, {}, 2.5_fp, true}},
      {"to its far rim", {1, 9}, {12.5_fp, 9}, {{10, 9}, {}, 2.5_fp, true}},
  };
  for (const auto& [name, start, target, other] : cases) {
    SCOPED_TRACE(name);
    RoundObstacle walker{start, {}, 0.5_fp};
    for (int tick = 0; tick < 200; ++tick) {
      const auto next = KeepClear(walker, target - walker.position, 0.2_fp, {&other, 1}, mesh, {});
      walker.position += next.Normalized() * Min(next.Length(), 0.2_fp);
      // Contains refuses borders, so the walker may not even touch the edge of the ground.
      ASSERT_TRUE(mesh.Contains(walker.position, {}));
      // Measured from the walker's centre: at a radius of 2.5 it has to stay more than 2.25 away,
      // which still allows a start or target right on the rim.
      ASSERT_GT(Distance(walker.position, other.position), other.radius * 0.9_fp);
    }
    EXPECT_LT(Distance(walker.position, target), 0.01_fp);
  }
}

}  // namespace
}  // namespace game::lockstep
