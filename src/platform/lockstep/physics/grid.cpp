/*
 * Lays a square grid over the centers of the given boxes and files each box's number under all
 * cells it covers. The lists of the cells lie end to end in `_boxes`, and `_starts` holds one more
 * entry than there are cells, so a cell's list ends where the next begins. Both are filled by a
 * counting sort in two passes over the same ranges.
 */
#include "platform/lockstep/physics/grid.h"

#include <bit>

namespace game::lockstep {

void BoxGrid::Build(std::span<const FPBounds2> boxes) {
  constexpr int kFinest = 18;  // four units
  constexpr std::int64_t kMostCells = 64;

  _ranges.clear();
  _boxes.clear();
  _grid = {};
  if (!boxes.empty()) {
    auto min = FPVector2{kWorldLimit, kWorldLimit};
    auto max = -min;
    for (const auto& [center, extents] : boxes) {
      const auto x = Clamp(center.x, -kWorldLimit, kWorldLimit);
      const auto y = Clamp(center.y, -kWorldLimit, kWorldLimit);
      min = {Min(min.x, x), Min(min.y, y)};
      max = {Max(max.x, x), Max(max.y, y)};
    }
    const auto size = Max(max.x - min.x, max.y - min.y).raw;
    _grid.origin = min;
    // The smallest shift from 18 up that keeps the longer side within 64 cells. A span of 300
    // units is 19660800 raw; a 64th of that takes 19 bits, so cells are 8 units wide and the side
    // has 38 of them.
    _grid.shift = std::max(kFinest, static_cast<int>(std::bit_width(static_cast<std::uint64_t>(size / kMostCells))));
    _grid.columns = static_cast<int>((max.x - min.x).raw >> _grid.shift) + 1;
    _grid.rows = static_cast<int>((max.y - min.y).raw >> _grid.shift) + 1;
  }

  // Counts, then places: a cell lists its boxes in their own order.
  _starts.assign(static_cast<std::size_t>(_grid.CellCount()) + 1, 0);
  const auto forEachCell = [&](const Range& range, auto visit) {
    for (Cell cell = range.min; cell.y <= range.max.y; ++cell.y)
      for (cell.x = range.min.x; cell.x <= range.max.x; ++cell.x) visit(static_cast<std::size_t>(_grid.Index(cell)));
  };
  for (const auto& box : boxes)
    forEachCell(_ranges.emplace_back(_grid, box), [&](std::size_t cell) { ++_starts[cell + 1]; });
  for (std::size_t i = 1; i < _starts.size(); ++i) _starts[i] += _starts[i - 1];
  _boxes.resize(_starts.back());
  // Boxes go in from last to first because each place is counted down from the cell's end. With
  // box 0 in cell 0 and box 1 in cells 0 and 1, the sums 0, 2, 3 become 0, 0, 2 here, and 0, 2, 3
  // again after the shift below.
  for (auto box = static_cast<std::uint32_t>(boxes.size()); box-- > 0;)
    forEachCell(_ranges[box], [&](std::size_t cell) { _boxes[--_starts[cell + 1]] = box; });
  // Each start has moved down to its cell's first box, one place too far to the right.
  _starts.erase(_starts.begin());
  _starts.push_back(static_cast<std::uint32_t>(_boxes.size()));
}

}  // namespace game::lockstep
