// Shortest ways over a mesh.
#pragma once

#include <vector>

#include "platform/lockstep/navigation/nav_mesh.h"

namespace game::lockstep {

// Holds the memory of the searches on one mesh.
class PathSearch {
 public:
  explicit PathSearch(const NavMesh& mesh);

  // The corners of the shortest way, the target last; nothing where no way leads there. Both ends must lie on the mesh.
  std::span<const FPVector2> Find(FPVector2 from, FPVector2 to, const RegionMask& regions);

  // How many steps the last search took.
  int Steps() const { return _steps; }

 private:
  using Point = NavMesh::Point;

  struct End {
    Point at;
    std::int32_t vertex;  // -1 within a portal
  };
  // A stretch of a portal that can be seen from the last corner of a way, its root. What is behind it comes next.
  struct View {
    Point root;
    std::int32_t rootVertex;  // -1 at the start
    End left, right;
    std::int32_t from, behind;  // rectangles
    std::int32_t parent;
    std::int64_t length;  // of the way to the root
  };
  struct Arrival {
    std::int64_t length = -1;  // nobody has come there yet
    std::int32_t from = -1;    // the corner before
  };
  struct Open {
    std::int64_t length;  // of the whole way, or less
    std::int32_t view;    // tells equal lengths apart: each library's heap gives the same order
    friend auto operator<=>(const Open&, const Open&) = default;
  };

  void FindParts(const RegionMask& regions);
  bool FindEnds(FPVector2 from, FPVector2 to);
  bool IsStart(std::int32_t rectangle) const;
  std::int32_t SearchViews(Point start);
  void Continue(std::int32_t view);
  void GoAround(std::int32_t view, bool toTheLeft, const End& left, const End& right, std::int32_t behind);
  void Add(const View& view);
  // The point at the end of a view around which the way to the target turns, if it does.
  const End* TurnTowards(const View& view, Point target) const;
  std::int64_t LeastLength(const View& view) const;
  void CollectCorners(std::int32_t view, Point start);

  static bool IsHidden(const View& view, Point left, Point right);
  static End Cut(Point root, Point at, const End& left, const End& right);
  static End Widen(const End& cut, const End& hidden);
  End EndAt(std::int32_t vertex) const;
  // The closed cell at a point around which ways can turn, as a direction; nothing for other points.
  Point ClosedSide(const End& end) const;

  const NavMesh& _mesh;
  RegionMask _regions;
  std::vector<std::int32_t> _parts;  // of each rectangle: ways lead only to those with the same number

  std::vector<std::int32_t> _starts;  // the rectangles that hold the start
  std::int32_t _goal = 0;
  Point _target{};
  std::vector<View> _views;
  std::vector<Open> _open;
  std::vector<Arrival> _arrivals;        // the shortest way to each vertex so far
  std::vector<std::int32_t> _arrivedAt;  // vertices
  std::vector<FPVector2> _path;
  int _steps = 0;
};

}  // namespace game::lockstep
