// Shortest ways over a mesh.
#pragma once

#include <array>
#include <span>
#include <vector>

#include "platform/lockstep/navigation/nav_mesh.h"
#include "platform/lockstep/scratch.h"

namespace game::lockstep {

// Holds the memory of the searches on one mesh.
//
// A search looks from the start through the portals between rectangles. Where its view ends at a corner, it goes on
// from there, so that every way it finds is as short as can be, and the first one to reach the target is the shortest.
class PathSearch {
 public:
  explicit PathSearch(const NavMesh& mesh);

  // The corners of the way, the target last. Nothing where no way leads there, or an end isn't on the mesh.
  std::span<const FPVector2> Find(FPVector2 from, FPVector2 to, const RegionMask& regions);

  // Contents itself with the corners of a way found since Forget that led from near the start to near the target, which
  // costs little. What it finds is at most a quarter longer than the shortest way.
  std::span<const FPVector2> FindAlike(FPVector2 from, FPVector2 to, const RegionMask& regions);
  void Forget();

  // How many views the last search looked at.
  int Steps() const { return _steps; }

 private:
  using Point = NavMesh::Point;

  struct End {
    Point at;
    std::int32_t vertex;  // -1 within a portal
  };
  using Ends = std::array<End, 2>;  // left and right, for someone who walks through

  // A stretch of a portal that can be seen from the last corner of a way, its root.
  struct View {
    Point root;
    std::int32_t rootVertex;  // -1 at the start
    Ends ends;
    std::int32_t from, behind;  // rectangles
    std::int32_t parent;        // the view before
    std::int64_t length;        // of the way to the root
  };
  struct Arrival {
    std::int64_t length = -1;  // no way has come there yet
    std::int32_t from = -1;    // the corner before
  };
  struct Open {
    std::int64_t length;  // of the whole way, or less
    std::int32_t view;    // tells equal lengths apart: each library's heap gives the same order
    friend auto operator<=>(const Open&, const Open&) = default;
  };

  struct Way {
    FPVector2 from;
    std::size_t begin, end;  // its corners in _wayCorners, the target last
    FP length;
  };

  void FindParts(const RegionMask& regions);
  bool FindEnds(FPVector2 from, FPVector2 to);
  bool SearchViews(Point start);
  void LookBehind(std::int32_t view);
  bool HideBehindEnd(std::int32_t view, std::size_t side, Ends& ends, std::int32_t behind);
  void GoAround(std::int32_t view, std::size_t side, const Ends& ends, std::int32_t behind);
  void Add(const View& view);
  std::int64_t LeastLength(const View& view) const;
  void CollectCorners(Point start);
  bool Follow(const Way& way, FPVector2 from, FPVector2 to);
  bool IsStraight(FPVector2 from, FPVector2 to) const;

  static bool IsHiddenByItself(const View& view, const Ends& portal);
  static const Point* BendTo(const View& view, Point target);
  static End Cut(Point root, Point at, const Ends& portal);
  Ends EndsOf(const NavMesh::Portal& portal) const;
  Point ClosedSide(std::int32_t vertex) const;

  const NavMesh& _mesh;
  RegionMask _regions;
  std::vector<std::int32_t> _parts;  // of each rectangle: ways lead only to those with the same number

  Point _target{};
  Scratch<std::int32_t, 16> _starts, _goals;  // the rectangles that hold the ends
  Scratch<std::int32_t> _toFlood;
  Scratch<View, 4096> _views;
  Scratch<Open, 4096> _open;
  std::vector<Arrival> _arrivals;          // the shortest way to each vertex so far
  Scratch<std::int32_t, 4096> _arrivedAt;  // vertices
  Scratch<FPVector2> _path;
  int _steps = 0;

  Scratch<Way> _ways;  // found at some cost
  Scratch<FPVector2, 4096> _wayCorners;
};

}  // namespace game::lockstep
