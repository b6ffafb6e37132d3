#include <gmock/gmock.h>

#include "platform/lockstep/math/random.h"
#include "platform/lockstep/navigation/path_search.h"

namespace game::lockstep {
namespace {

// A map drawn by hand: '.' is ground, '#' is closed, a digit is a region. The first row lies at the top.
NavMesh Draw(std::span<const std::string> rows) {
  const Grid grid{{}, 16, static_cast<int>(rows[0].size()), static_cast<int>(rows.size())};
  std::vector<Area> cells;
  for (auto row = rows.rbegin(); row != rows.rend(); ++row)
    for (const char c : *row) cells.push_back(c == '.' ? Area::Ground() : c == '#' ? Area() : Area::Region(c - '0'));
  return NavMesh("test", grid, cells);
}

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
  const int steps = Distance(from, to).ToInt() * 16 + 16;
  const auto isOpen = [&](FP x, FP y) {
    const auto row = static_cast<std::size_t>(static_cast<int>(rows.size()) - 1 - y.ToInt());
    const auto column = static_cast<std::size_t>(x.ToInt());
    return row < rows.size() && column < rows[0].size() && rows[row][column] == '.';
  };
  for (int i = 0; i <= steps; ++i) {
    const auto [x, y] = from + (to - from) * FP(i) / steps;
    const auto near = 0.02_fp;
    if (!isOpen(x - near, y - near) && !isOpen(x - near, y + near) && !isOpen(x + near, y - near) &&
        !isOpen(x + near, y + near))
      return false;
  }
  return true;
}

// The shortest way over all corners that see each other.
FP ShortestLength(const std::vector<std::string>& rows, FPVector2 from, FPVector2 to) {
  std::vector<FPVector2> points{from, to};
  const auto isOpen = [&](int x, int y) {
    return y >= 0 && x >= 0 && y < static_cast<int>(rows.size()) && x < static_cast<int>(rows[0].size()) &&
           rows[rows.size() - 1 - static_cast<std::size_t>(y)][static_cast<std::size_t>(x)] == '.';
  };
  for (int y = 1; y < static_cast<int>(rows.size()); ++y)
    for (int x = 1; x < static_cast<int>(rows[0].size()); ++x)
      if (isOpen(x, y) + isOpen(x - 1, y) + isOpen(x, y - 1) + isOpen(x - 1, y - 1) == 3) points.push_back({x, y});
  std::vector<FP> lengths(points.size(), FP::kMax);
  std::vector<bool> done(points.size());
  lengths[0] = 0;
  for (;;) {
    std::size_t next = points.size();
    for (std::size_t i = 0; i < points.size(); ++i)
      if (!done[i] && lengths[i] != FP::kMax && (next == points.size() || lengths[i] < lengths[next])) next = i;
    if (next == points.size() || next == 1) return lengths[1];
    done[next] = true;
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
        return i % 2 ? random.Next(FP(0), FP(size)) : FP(random.Next(0, 2 * size)) / 2;
      };
      FPVector2 from, to;
      from.x = draw(14);
      from.y = draw(12);
      to.x = draw(14);
      to.y = draw(12);
      if (!mesh.FindNearest(from, 0, {}).found || !mesh.FindNearest(to, 0, {}).found) continue;
      const auto path = search.Find(from, to, {});
      const auto expected = ShortestLength(rows, from, to);
      std::string text = ToString(from) + " -> " + ToString(to);
      for (const auto& p : path) text += " " + ToString(p);
      for (const auto& row : rows) text += "\n" + row;
      ASSERT_EQ(path.empty(), expected == FP::kMax) << text;
      if (!path.empty()) {
        ASSERT_LT(Abs(LengthOf(from, path) - expected), 0.05_fp) << ToString(expected) << text;
      }
    }
  }
}

}  // namespace
}  // namespace game::lockstep
