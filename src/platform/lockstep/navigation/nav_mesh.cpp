/*
 * Turns the colliders of a map into rectangles of cells linked by portals, and answers where
 * points and lines are on open ground. Cells are closed or given to regions first and pockets
 * dropped; then equal cells are merged, and the sides of the rectangles are searched for
 * neighbours, which needs the finished rectangles. The queries go from a point to its cells and
 * from a cell to its rectangle, and ask whether that is open under the given regions, so the same
 * mesh serves whichever regions are open.
 */
#include "platform/lockstep/navigation/nav_mesh.h"

#include <utility>

#include "platform/core/errors.h"

namespace game::lockstep {
namespace {

constexpr int kCellShift = 16;  // cells of the map are one unit wide

// Obstacles close the cells whose middle is too near. Where several would, the nearest decides, and one without a
// region always does.
std::vector<Area> CellsOf(const NavMeshSettings& settings, const MapGeometry& map, const Grid& grid) {
  std::vector<Area> cells(static_cast<std::size_t>(grid.CellCount()), Area::Ground());
  std::vector<FP> distances(cells.size(), FP::kMax);
  const FPVector2 half{FP::FromRaw(1 << (grid.shift - 1)), FP::FromRaw(1 << (grid.shift - 1))};
  for (const auto& collider : map.colliders) {
    const Solid solid(collider.shape, collider.position, FPQuaternion::Euler(collider.rotation));
    if (collider.isTrigger || !solid.IsValid()) continue;
    if (!(settings.obstacleLayers >> (collider.layer & 31) & 1)) continue;
    const auto named = std::find(map.regions.begin(), map.regions.end(), collider.name);
    const auto area = named == map.regions.end() ? Area() : Area::Region(static_cast<int>(named - map.regions.begin()));

    const auto bounds = solid.GroundBounds();
    const FPVector2 margin{settings.clearance, settings.clearance};
    const auto min = grid.CellAt(bounds.Min() - margin);
    const auto max = grid.CellAt(bounds.Max() + margin);
    for (Cell cell = min; cell.y <= max.y; ++cell.y)
      for (cell.x = min.x; cell.x <= max.x; ++cell.x) {
        const auto middle = grid.Corner(cell) + half;
        const auto point = FPVector3::FromXZ(middle, solid.Center().y);
        const auto distance = Distance(solid.ClosestPoint(point).XZ(), middle);
        const auto index = static_cast<std::size_t>(grid.Index(cell));
        // With a clearance of 0.5, a region at 0.4 gives way to one at 0.2, and both to a wall at
        // 0.5. A closed cell stays closed; of two regions equally near, the earlier collider's
        // stays.
        if (distance > settings.clearance || cells[index] == Area()) continue;
        if (area != Area() && distance >= distances[index]) continue;
        cells[index] = area;
        distances[index] = distance;
      }
  }
  return cells;
}

// Leaves the largest part of the ground that is linked once all regions are open. No way leads into pockets between
// obstacles: who is sent to a place near one would stand still.
std::vector<Area> WithoutPockets(std::vector<Area> cells, const Grid& grid) {
  std::vector<std::pair<Cell, Area>> part, largest;
  const auto take = [&](Cell cell) {
    if (!grid.Contains(cell)) return;
    auto& area = cells[static_cast<std::size_t>(grid.Index(cell))];
    if (area != Area()) part.emplace_back(cell, std::exchange(area, Area()));
  };
  for (Cell start; start.y < grid.rows; ++start.y)
    for (start.x = 0; start.x < grid.columns; ++start.x) {
      part.clear();
      take(start);
      // The list grows while it is gone through: it is the queue of the search and its result in
      // one. Taking a cell closes it, so none comes twice. The position is copied, since adding
      // may move the list's storage.
      for (std::size_t i = 0; i < part.size(); ++i) {
        const auto [x, y] = part[i].first;
        for (const auto next : {Cell{x + 1, y}, Cell{x - 1, y}, Cell{x, y + 1}, Cell{x, y - 1}}) take(next);
      }
      if (part.size() > largest.size()) part.swap(largest);
    }
  for (const auto& [cell, area] : largest) cells[static_cast<std::size_t>(grid.Index(cell))] = area;
  return cells;
}

// Converted before it is halved, so a map of size 5 starts at -2.5.
Grid GridOf(const MapGeometry& map) { return {{-FP(map.size) / 2, -FP(map.size) / 2}, kCellShift, map.size, map.size}; }

}  // namespace

NavMesh::NavMesh(std::string name, const Grid& grid, std::vector<Area> cells) : _name(std::move(name)), _grid(grid) {
  MergeCells(cells);
  FindPortals();
}

NavMesh::NavMesh(const NavMeshSettings& settings, const MapGeometry& map)
    : NavMesh(settings.name, GridOf(map), WithoutPockets(CellsOf(settings, map, GridOf(map)), GridOf(map))) {
  if (map.regions.size() > RegionMask::kCapacity) throw NotSupportedException("The map has too many regions.");
}

// Takes the longest free stretch from each cell on, and as many rows below it as are equally free.
void NavMesh::MergeCells(const std::vector<Area>& cells) {
  _rectangleOf.assign(cells.size(), -1);
  const auto areaAt = [&](Cell cell) { return cells[static_cast<std::size_t>(_grid.Index(cell))]; };
  const auto isFree = [&](Cell cell, Area area) {
    return _grid.Contains(cell) && areaAt(cell) == area && RectangleAt(cell) < 0;
  };
  for (Cell min; min.y < _grid.rows; ++min.y)
    for (min.x = 0; min.x < _grid.columns; ++min.x) {
      const auto area = areaAt(min);
      if (area == Area() || !isFree(min, area)) continue;
      // max is the corner past the last cell. In ground 3 wide and 2 high whose last cell is
      // closed, the first rectangle goes from (0, 0) to (3, 1) and the second from (0, 1) to (2,
      // 2).
      Cell max{min.x + 1, min.y + 1};
      while (isFree({max.x, min.y}, area)) ++max.x;
      const auto isRowFree = [&] {
        for (int x = min.x; x < max.x; ++x)
          if (!isFree({x, max.y}, area)) return false;
        return true;
      };
      while (isRowFree()) ++max.y;
      // The number of the new rectangle is the count before it is added, so its cells are filled
      // first.
      for (int y = min.y; y < max.y; ++y)
        std::fill_n(_rectangleOf.begin() + _grid.Index({min.x, y}), max.x - min.x,
                    static_cast<std::int32_t>(_rectangles.size()));
      _rectangles.push_back({min, max, area});
    }
}

void NavMesh::FindPortals() {
  // One more each way, as 3 cells in a row have 4 corners. It only numbers them, so that portals
  // with a common corner share its vertex.
  const Grid corners{.columns = _grid.columns + 1, .rows = _grid.rows + 1};
  std::vector<std::int32_t> vertexAt(static_cast<std::size_t>(corners.CellCount()), -1);
  const auto vertexOf = [&](Cell corner) {
    auto& vertex = vertexAt[static_cast<std::size_t>(corners.Index(corner))];
    if (vertex < 0) {
      vertex = static_cast<std::int32_t>(_vertices.size());
      const auto [x, y] = corner;
      const auto neighbour = [&](int right, int up) {
        // Turns -1 into the cell before the corner and 1 into the one after it: (-1, 1) asks for
        // the cell at x - 1 and y.
        return Neighbour{RectangleAt({x + (right - 1) / 2, y + (up - 1) / 2}), {right, up}};
      };
      _vertices.push_back({{x << _grid.shift, y << _grid.shift},
                           {neighbour(-1, -1), neighbour(-1, 1), neighbour(1, -1), neighbour(1, 1)}});
    }
    return vertex;
  };

  for (auto& rectangle : _rectangles) {
    rectangle.firstPortal = static_cast<std::int32_t>(_portals.size());
    const auto min = rectangle.min;
    const auto max = rectangle.max;
    // Goes along a side, whose left end is given, and makes a portal of each stretch with the same neighbour.
    const auto addSide = [&](Cell left, Cell step, Cell inside, int length) {
      std::int32_t behind = -1;
      // The step past the end finds nothing and so closes the last portal. For neighbours 7, 7,
      // none, 9, 9 the portals run from corner 0 to 2 and from 3 to 5. Where one neighbour follows
      // another directly, the old portal is closed before the new one is added.
      for (int i = 0; i <= length; ++i) {
        const Cell corner{left.x + step.x * i, left.y + step.y * i};
        const auto next = i < length ? RectangleAt({corner.x + inside.x, corner.y + inside.y}) : -1;
        if (next == behind) continue;
        if (behind >= 0) _portals.back().right = vertexOf(corner);
        if (next >= 0) _portals.push_back({next, vertexOf(corner), -1});
        behind = next;
      }
    };
    // Clockwise from the top right, so that left and right are those of someone looking out of the
    // rectangle. The third argument leads from a corner to the cell outside.
    addSide(max, {0, -1}, {0, -1}, max.y - min.y);
    addSide({min.x, max.y}, {1, 0}, {0, 0}, max.x - min.x);
    addSide(min, {0, 1}, {-1, 0}, max.y - min.y);
    addSide({max.x, min.y}, {-1, 0}, {-1, -1}, max.x - min.x);
    rectangle.endPortal = static_cast<std::int32_t>(_portals.size());
  }
}

std::int32_t NavMesh::RectangleAt(Cell cell) const {
  return _grid.Contains(cell) ? _rectangleOf[static_cast<std::size_t>(_grid.Index(cell))] : -1;
}

bool NavMesh::Holds(std::int32_t rectangle, FPVector2 point) const {
  const auto& [min, max, area, first, end] = _rectangles[static_cast<std::size_t>(rectangle)];
  return ClampTo(min, max, point) == point;
}

std::span<const NavMesh::Portal> NavMesh::PortalsOf(std::int32_t rectangle) const {
  const auto& [min, max, area, first, end] = _rectangles[static_cast<std::size_t>(rectangle)];
  return std::span(_portals).subspan(static_cast<std::size_t>(first), static_cast<std::size_t>(end - first));
}

std::array<Cell, 4> NavMesh::CellsAround(FPVector2 point) const {
  const auto offset = point - _grid.origin;
  const auto last = [&](FP value) {
    return static_cast<int>(std::clamp<std::int64_t>(value.raw >> _grid.shift, -2, 1 << 15));
  };
  const Cell max{last(offset.x), last(offset.y)};
  // The smallest step back reaches another cell only from a border: an offset of 3 gives cells 3
  // and 2, one of 3.5 gives 3 twice.
  const Cell min{last(offset.x - FP::kEpsilon), last(offset.y - FP::kEpsilon)};
  return {max, {min.x, max.y}, {max.x, min.y}, min};
}

NavMesh::Point NavMesh::ToPoint(FPVector2 position) const {
  const auto offset = position - _grid.origin;
  // Nothing is clamped here: of 32 bits 16 are binary places, so the offset must stay below 32768
  // units.
  return {static_cast<std::int32_t>(offset.x.raw), static_cast<std::int32_t>(offset.y.raw)};
}

FPVector2 NavMesh::ToPosition(Point point) const {
  return _grid.origin + FPVector2{FP::FromRaw(point.x), FP::FromRaw(point.y)};
}

FPVector2 NavMesh::ClampTo(Cell min, Cell max, FPVector2 point) const {
  const auto low = _grid.Corner(min);
  const auto high = _grid.Corner(max);
  return {Clamp(point.x, low.x, high.x), Clamp(point.y, low.y, high.y)};
}

FPVector2 NavMesh::ClampToMap(FPVector2 point) const { return ClampTo({}, {_grid.columns, _grid.rows}, point); }

bool NavMesh::Contains(FPVector2 point, const RegionMask& regions) const {
  // Every cell that the point touches must be open; FindNearest is content with one.
  for (const auto cell : CellsAround(point))
    if (!IsOpen(RectangleAt(cell), regions)) return false;
  return true;
}

bool NavMesh::IsLineOpen(FPVector2 from, FPVector2 to, const RegionMask& regions) const {
  // Pulls the ends in by 1/64, so that a line may start or end on the border of a closed cell:
  // from 3 to 5 it crosses cells 3 and 4, not 5.
  const auto offBorder = (to - from).Normalized() / 64;
  LineWalk walk(_grid, from + offBorder, to - offBorder);
  do {
    if (!IsOpen(RectangleAt(walk.At()), regions)) return false;
  } while (walk.Next());
  // The walk ended a little before `to`, which may itself lie just outside the map.
  return ClampToMap(to) == to;
}

NavMesh::Nearest NavMesh::FindNearest(FPVector2 point, FP radius, const RegionMask& regions) const {
  for (const auto cell : CellsAround(point))
    if (IsOpen(RectangleAt(cell), regions)) return {true, _grid.Index(cell), point};

  Nearest nearest;
  const FPVector2 reach{radius, radius};
  if (!FPBounds2{ClampToMap(point), reach}.Contains(point)) return nearest;
  auto best = radius * radius;
  const auto min = _grid.CellAt(point - reach);
  const auto max = _grid.CellAt(point + reach);
  for (Cell cell = min; cell.y <= max.y; ++cell.y)
    for (cell.x = min.x; cell.x <= max.x; ++cell.x) {
      if (!IsOpen(RectangleAt(cell), regions)) continue;
      const auto position = ClampTo(cell, {cell.x + 1, cell.y + 1}, point);
      const auto distance = SquaredDistance(position, point);
      // A place exactly at the radius still counts; of equally near ones the first in the order of
      // rows stays.
      if (distance > best || (nearest.found && distance == best)) continue;
      nearest = {true, -1, position};
      best = distance;
    }
  return nearest;
}

FPVector2 NavMesh::MoveInto(FPVector2 from, FPVector2 to, FP correction, const RegionMask& regions) const {
  to = ClampToMap(to);
  if (const auto nearest = FindNearest(to, correction, regions); nearest.found) return nearest.position;
  // With no open ground within the correction, goes back along the line to the first open cell and
  // takes its place nearest to `to`, not the one where the line enters. Where there is none,
  // `from` comes back as it was, open or not.
  LineWalk back(_grid, to, ClampToMap(from));
  do {
    const auto cell = back.At();
    if (IsOpen(RectangleAt(cell), regions)) return ClampTo(cell, {cell.x + 1, cell.y + 1}, to);
  } while (back.Next());
  return from;
}

}  // namespace game::lockstep
