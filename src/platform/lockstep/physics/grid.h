// Square cells over the ground, and what lies in them.
#pragma once

#include <algorithm>
#include <span>
#include <vector>

#include "platform/lockstep/math/vectors.h"
#include "platform/lockstep/scratch.h"

namespace game::lockstep {

// Colliders and lines are meant for places up to this far from the origin: products of their coordinates then fit 64
// bits, and tests between them are exact.
inline constexpr FP kWorldLimit = 2048;

struct Cell {
  int x = 0, y = 0;
  friend bool operator==(Cell, Cell) = default;
};

// The outermost cells reach as far as anything lies outside.
struct Grid {
  FPVector2 origin;
  int shift = 16;  // cells are 2^shift raw units wide
  int columns = 1, rows = 1;

  bool Contains(Cell cell) const { return cell.x >= 0 && cell.y >= 0 && cell.x < columns && cell.y < rows; }
  int Index(Cell cell) const { return cell.y * columns + cell.x; }
  int CellCount() const { return columns * rows; }
  Cell CellAt(FPVector2 point) const {
    return {At((point.x - origin.x).raw, columns), At((point.y - origin.y).raw, rows)};
  }
  FPVector2 Corner(Cell cell) const {
    return origin + FPVector2{FP::FromRaw(std::int64_t{cell.x} << shift), FP::FromRaw(std::int64_t{cell.y} << shift)};
  }

 private:
  int At(std::int64_t offset, int count) const {
    return static_cast<int>(std::clamp<std::int64_t>(offset >> shift, 0, count - 1));
  }
};

// Steps through the cells under a line from its start to its end. Through a corner it goes by way of the cell that owns
// the corner.
class LineWalk {
 public:
  LineWalk(const Grid& grid, FPVector2 from, FPVector2 to)
      : _grid(grid), _from(from), _way(to - from), _end(grid.CellAt(to)), _cell(grid.CellAt(from)) {}

  Cell At() const { return _cell; }
  bool Next() {
    if (_cell == _end) return false;
    if (IsNextAlongX())
      _cell.x += _cell.x < _end.x ? 1 : -1;
    else
      _cell.y += _cell.y < _end.y ? 1 : -1;
    return true;
  }

 private:
  bool IsNextAlongX() const {
    if (_cell.x == _end.x || _cell.y == _end.y) return _cell.y == _end.y;
    const bool right = _cell.x < _end.x;
    const auto border = _grid.Corner({_cell.x + right, _cell.y + (_cell.y < _end.y)}) - _from;
    const auto toX = Abs(border.x).raw * Abs(_way.y).raw;
    const auto toY = Abs(border.y).raw * Abs(_way.x).raw;
    return toX < toY || (toX == toY && right);
  }

  const Grid& _grid;
  FPVector2 _from, _way;
  Cell _end, _cell;
};

// Finds the boxes near a line or a place. It shows each of them once and marks nothing, so that threads can share it.
class BoxGrid {
 public:
  BoxGrid() { Build({}); }
  void Build(std::span<const FPBounds2> boxes);

  // `visit` takes the box's number and says whether to stop.
  template <class Visitor>
  bool VisitLine(FPVector2 from, FPVector2 to, Visitor visit) const {
    LineWalk walk(_grid, from, to);
    Cell previous{-1, -1};
    do {
      for (const auto box : BoxesIn(walk.At()))
        if (!_ranges[box].Contains(previous) && visit(box)) return true;
      previous = walk.At();
    } while (walk.Next());
    return false;
  }

  template <class Visitor>
  bool VisitBox(const FPBounds2& bounds, Visitor visit) const {
    const Range range(_grid, bounds);
    for (int y = range.min.y; y <= range.max.y; ++y) {
      // The cells of a row lie side by side; a box is shown in the first one of them.
      const auto* const ends = _starts.data() + _grid.Index({0, y}) + 1;
      for (auto i = ends[range.min.x - 1]; i < ends[range.max.x]; ++i) {
        const auto first = _ranges[_boxes[i]].min;
        if (y == std::max(first.y, range.min.y) && i < ends[std::max(first.x, range.min.x)] && visit(_boxes[i]))
          return true;
      }
    }
    return false;
  }

 private:
  struct Range {
    Cell min, max;
    Range(const Grid& grid, const FPBounds2& box) : min(grid.CellAt(box.Min())), max(grid.CellAt(box.Max())) {}
    bool Contains(Cell c) const { return min.x <= c.x && c.x <= max.x && min.y <= c.y && c.y <= max.y; }
  };

  std::span<const std::uint32_t> BoxesIn(Cell cell) const {
    const auto index = static_cast<std::size_t>(_grid.Index(cell));
    return {_boxes.data() + _starts[index], _boxes.data() + _starts[index + 1]};
  }

  Grid _grid;
  Scratch<Range> _ranges;                // of each box
  Scratch<std::uint32_t, 8192> _starts;  // where each cell begins in _boxes
  Scratch<std::uint32_t, 8192> _boxes;
};

}  // namespace game::lockstep
