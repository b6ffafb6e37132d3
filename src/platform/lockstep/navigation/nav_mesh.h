// The navigation mesh of one kind of unit, which says where it can walk, seen from above.
#pragma once

#include <array>
#include <span>
#include <string>
#include <vector>

#include "platform/lockstep/navigation/map_geometry.h"
#include "platform/lockstep/physics/grid.h"

namespace game::lockstep {

// Named parts of a map that can be opened and closed, such as the ground below a wall that can be shot down. All
// regions are closed when a battle starts. An agent walks where both its own mask and the battle's have the region.
struct RegionMask {
  static constexpr int kCapacity = 128;

  std::array<std::uint64_t, 2> bits{};

  static constexpr RegionMask All() { return {{~std::uint64_t{0}, ~std::uint64_t{0}}}; }
  constexpr bool Contains(int region) const { return Word(region) >> (region % 64) & 1; }
  constexpr void Set(int region, bool open) {
    const auto bit = std::uint64_t{1} << (region % 64);
    auto& word = bits[static_cast<std::size_t>(region / 64)];
    word = open ? word | bit : word & ~bit;
  }
  friend constexpr RegionMask operator&(const RegionMask& a, const RegionMask& b) {
    return {{a.bits[0] & b.bits[0], a.bits[1] & b.bits[1]}};
  }
  friend constexpr bool operator==(const RegionMask&, const RegionMask&) = default;

 private:
  constexpr std::uint64_t Word(int region) const { return bits[static_cast<std::size_t>(region / 64)]; }
};

// The area of a cell of the ground: nothing that can be walked on, ground that is always open, or a region.
class Area {
 public:
  constexpr Area() = default;
  static constexpr Area Ground() { return Area(1); }
  static constexpr Area Region(int region) { return Area(static_cast<std::uint8_t>(2 + region)); }

  constexpr bool IsOpen(const RegionMask& regions) const {
    return _value < 2 ? _value == 1 : regions.Contains(_value - 2);
  }
  friend constexpr bool operator==(Area, Area) = default;

 private:
  explicit constexpr Area(std::uint8_t value) : _value(value) {}

  std::uint8_t _value = 0;
};

// Cells merged into rectangles, which a path search goes through. Borders belong to the ground that they surround.
class NavMesh {
 public:
  NavMesh(std::string name, const Grid& grid, std::vector<Area> cells);
  NavMesh(const NavMeshSettings& settings, const MapGeometry& map);  // without ground that is cut off from the rest

  const std::string& Name() const { return _name; }

  // Points on the border don't count as contained.
  bool Contains(FPVector2 point, const RegionMask& regions) const;

  // Whether the straight way leads over open ground only. It may begin and end on a border.
  bool IsLineOpen(FPVector2 from, FPVector2 to, const RegionMask& regions) const;

  struct Nearest {
    bool found = false;
    std::int32_t cell = -1;  // where the point itself is on the mesh
    FPVector2 position;
  };
  Nearest FindNearest(FPVector2 point, FP radius, const RegionMask& regions) const;

  // Where a unit comes to that wants to go there: the place itself, or the nearest one on the mesh within the radius of
  // correction, or else the last one on the straight way there.
  FPVector2 MoveInto(FPVector2 from, FPVector2 to, FP correction, const RegionMask& regions) const;

 private:
  friend class PathSearch;

  // Whole raw units from the mesh's origin.
  struct Point {
    std::int32_t x, y;
    friend constexpr bool operator==(Point, Point) = default;
  };
  struct Portal {
    std::int32_t behind;       // the rectangle that it leads to
    std::int32_t left, right;  // its ends, seen by someone who walks through: vertices
  };
  struct Rectangle {
    Cell min, max;  // max lies outside
    Area area;
    std::int32_t firstPortal = 0, endPortal = 0;
  };
  struct Neighbour {
    std::int32_t rectangle;
    Point side;  // where it lies
  };
  struct Vertex {
    Point position;
    std::array<Neighbour, 4> around;
  };

  void MergeCells(const std::vector<Area>& cells);
  void FindPortals();
  std::int32_t RectangleAt(Cell cell) const;
  bool IsOpen(std::int32_t rectangle, const RegionMask& regions) const {
    return rectangle >= 0 && _rectangles[static_cast<std::size_t>(rectangle)].area.IsOpen(regions);
  }
  bool Holds(std::int32_t rectangle, FPVector2 point) const;
  std::span<const Portal> PortalsOf(std::int32_t rectangle) const;
  // The four cells around a point; several are the same unless it lies on their border.
  std::array<Cell, 4> CellsAround(FPVector2 point) const;
  Point ToPoint(FPVector2 position) const;
  FPVector2 ToPosition(Point point) const;
  FPVector2 ClampTo(Cell min, Cell max, FPVector2 point) const;
  FPVector2 ClampToMap(FPVector2 point) const;

  std::string _name;
  Grid _grid;
  std::vector<std::int32_t> _rectangleOf;  // of each cell, or -1
  std::vector<Rectangle> _rectangles;
  std::vector<Portal> _portals;
  std::vector<Vertex> _vertices;
};

}  // namespace game::lockstep
