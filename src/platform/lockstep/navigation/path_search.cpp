#include "platform/lockstep/navigation/path_search.h"

#include <algorithm>
#include <cstdlib>
#include <functional>

namespace game::lockstep {
namespace {

constexpr std::size_t kLeft = 0;
constexpr std::size_t kRight = 1;

std::size_t Index(std::int32_t value) { return static_cast<std::size_t>(value); }

// Above 0 where `c` lies to the left of someone who goes from `a` to `b`.
std::int64_t Turn(auto a, auto b, auto c) {
  return (std::int64_t{b.x} - a.x) * (std::int64_t{c.y} - a.y) - (std::int64_t{b.y} - a.y) * (std::int64_t{c.x} - a.x);
}

std::int64_t Length(auto a, auto b) {
  const auto x = std::int64_t{b.x} - a.x;
  const auto y = std::int64_t{b.y} - a.y;
  return IntegerSqrt(static_cast<std::uint64_t>(x * x + y * y));
}

// Along the axes.
std::int32_t Distance(auto a, auto b) { return std::abs(a.x - b.x) + std::abs(a.y - b.y); }

// Where the line from `root` through `at` crosses a portal, whose ends lie on different sides of it.
auto Cut(auto root, auto at, auto left, auto right) {
  const auto cross = [](std::int64_t from, std::int64_t to, std::int64_t way, std::int64_t total) {
    return static_cast<std::int32_t>(from + (to - from) * way / total);
  };
  if (left.x == right.x)
    left.y = cross(root.y, at.y, left.x - root.x, at.x - root.x);
  else
    left.x = cross(root.x, at.x, left.y - root.y, at.y - root.y);
  return left;
}

// From a root on the line of the view itself, other portals on that line are seen only past the view.
bool IsHiddenByItself(auto root, const auto& view, const auto& ends) {
  const auto far = view[Distance(root, view[kLeft].at) < Distance(root, view[kRight].at)].at;
  const auto isOnLine = [&](const auto& end) { return Turn(root, far, end.at) == 0; };
  return std::all_of(view.begin(), view.end(), isOnLine) && std::all_of(ends.begin(), ends.end(), isOnLine) &&
         std::min(Distance(root, ends[kLeft].at), Distance(root, ends[kRight].at)) < Distance(root, far);
}

// The end of the view around which the way to a target behind it bends, if it does.
const auto* BendTo(auto target, const auto& view) {
  const auto& [left, right] = view.ends;
  if (left.at != view.root && Turn(view.root, left.at, target) > 0) return &left.at;
  if (right.at != view.root && Turn(view.root, right.at, target) < 0) return &right.at;
  return static_cast<decltype(&left.at)>(nullptr);
}

}  // namespace

PathSearch::PathSearch(const NavMesh& mesh) : _mesh(mesh), _arrivals(mesh._vertices.size()) {}

std::span<const FPVector2> PathSearch::Find(FPVector2 from, FPVector2 to, const RegionMask& regions) {
  _path.clear();
  _steps = 1;
  if (_parts.empty() || _regions != regions) FindParts(regions);
  if (!FindEnds(from, to)) return {};
  if (!IsStart(_goal)) {
    const auto start = _mesh.ToPoint(from);
    _target = _mesh.ToPoint(to);
    if (!SearchViews(start)) return {};
    CollectCorners(start);
  }
  _path.push_back(to);
  return _path;
}

void PathSearch::FindParts(const RegionMask& regions) {
  _regions = regions;
  _parts.assign(_mesh._rectangles.size(), -1);
  std::vector<std::int32_t> next;
  for (std::int32_t first = 0; Index(first) < _parts.size(); ++first) {
    if (_parts[Index(first)] >= 0 || !_mesh.IsOpen(first, regions)) continue;
    _parts[Index(first)] = first;
    next.push_back(first);
    while (!next.empty()) {
      const auto rectangle = next.back();
      next.pop_back();
      for (const auto& portal : _mesh.PortalsOf(rectangle)) {
        auto& part = _parts[Index(portal.behind)];
        if (part >= 0 || !_mesh.IsOpen(portal.behind, regions)) continue;
        part = first;
        next.push_back(portal.behind);
      }
    }
  }
}

// A point on a border belongs to several rectangles.
bool PathSearch::FindEnds(FPVector2 from, FPVector2 to) {
  const auto partOf = [&](std::int32_t rectangle) { return rectangle < 0 ? -1 : _parts[Index(rectangle)]; };
  for (const auto cell : _mesh.CellsAround(to)) {
    _goal = _mesh.RectangleAt(cell);
    if (partOf(_goal) < 0) continue;
    _starts.clear();
    for (const auto startCell : _mesh.CellsAround(from))
      if (const auto start = _mesh.RectangleAt(startCell); partOf(start) == partOf(_goal) && !IsStart(start))
        _starts.push_back(start);
    if (!_starts.empty()) return true;
  }
  return false;
}

bool PathSearch::IsStart(std::int32_t rectangle) const {
  return std::find(_starts.begin(), _starts.end(), rectangle) != _starts.end();
}

// Ends with the view that lets the target be seen at the last place.
bool PathSearch::SearchViews(Point start) {
  _views.clear();
  _open.clear();
  for (const auto vertex : _arrivedAt) _arrivals[Index(vertex)] = {};
  _arrivedAt.clear();

  for (const auto rectangle : _starts)
    for (const auto& portal : _mesh.PortalsOf(rectangle))
      if (_mesh.IsOpen(portal.behind, _regions) && !IsStart(portal.behind))
        Add({start, -1, EndsOf(portal), rectangle, portal.behind, -1, 0});
  for (; !_open.empty(); ++_steps) {
    std::pop_heap(_open.begin(), _open.end(), std::greater<>());
    const auto view = _open.back().view;
    _open.pop_back();
    if (_views[Index(view)].behind == _goal) {
      _views.push_back(_views[Index(view)]);
      return true;
    }
    LookBehind(view);
  }
  return false;
}

void PathSearch::LookBehind(std::int32_t index) {
  const auto view = _views[Index(index)];
  if (view.rootVertex >= 0 && view.length > _arrivals[Index(view.rootVertex)].length) return;
  for (const auto& portal : _mesh.PortalsOf(view.behind)) {
    if (portal.behind == view.from || !_mesh.IsOpen(portal.behind, _regions)) continue;
    auto ends = EndsOf(portal);
    if (IsHiddenByItself(view.root, view.ends, ends)) continue;
    if (HideBehindEnd(index, kLeft, ends, portal.behind) || HideBehindEnd(index, kRight, ends, portal.behind)) continue;
    Add({view.root, view.rootVertex, ends, view.behind, portal.behind, index, view.length});
  }
}

// Takes from a portal what lies past one end of the view, and goes around that end to get there. Says whether it was
// all of the portal.
bool PathSearch::HideBehindEnd(std::int32_t index, std::size_t side, Ends& ends, std::int32_t behind) {
  const auto root = _views[Index(index)].root;
  const auto edge = _views[Index(index)].ends[side].at;
  if (edge == root) return false;
  const auto hidden = [&](const End& end) { return Turn(root, edge, end.at) * (side == kLeft ? 1 : -1); };
  const auto near = hidden(ends[side]);
  const auto far = hidden(ends[1 - side]);
  if (near >= 0 && far >= 0 && near + far > 0) {
    GoAround(index, side, ends, behind);
    return true;
  }
  if (near <= 0) return false;

  const End cut{Cut(root, edge, ends[kLeft].at, ends[kRight].at), -1};
  auto rest = ends;
  rest[1 - side] = cut;
  GoAround(index, side, rest, behind);
  // Cuts are rounded: an end that is hidden by so little counts as seen too, or both sides could lose a corner there.
  constexpr std::int32_t kTolerance = 64;
  if (Distance(cut.at, ends[side].at) > kTolerance) ends[side] = cut;
  return false;
}

// A way bends only towards the closed cell at its corner. Of equally long ways to a corner only the first one goes on.
void PathSearch::GoAround(std::int32_t index, std::size_t side, const Ends& ends, std::int32_t behind) {
  const auto& view = _views[Index(index)];
  const auto [corner, vertex] = view.ends[side];
  const auto [x, y] = ClosedSide(vertex);
  const auto bend = Turn(view.root, corner, Point{corner.x + x, corner.y + y});
  if (side == kLeft ? bend <= 0 : bend >= 0) return;

  const auto length = view.length + Length(view.root, corner);
  auto& arrival = _arrivals[Index(vertex)];
  if (arrival.length < 0) _arrivedAt.push_back(vertex);
  if (arrival.length < 0 || length < arrival.length)
    arrival = {length, view.rootVertex};
  else if (arrival.from != view.rootVertex)
    return;
  Add({corner, vertex, ends, view.behind, behind, index, length});
}

void PathSearch::Add(const View& view) {
  if (view.ends[kLeft].at == view.ends[kRight].at) return;
  _open.push_back({view.length + LeastLength(view), static_cast<std::int32_t>(_views.size())});
  std::push_heap(_open.begin(), _open.end(), std::greater<>());
  _views.push_back(view);
}

std::int64_t PathSearch::LeastLength(const View& view) const {
  const auto& [left, right] = view.ends;
  // A target on this side of the portal is as far as its mirror image behind it.
  auto target = _target;
  if (Turn(right.at, left.at, target) > 0) {
    if (left.at.x == right.at.x)
      target.x = 2 * left.at.x - target.x;
    else
      target.y = 2 * left.at.y - target.y;
  }
  const auto* const bend = BendTo(target, view);
  return bend ? Length(view.root, *bend) + Length(*bend, target) : Length(view.root, target);
}

void PathSearch::CollectCorners(Point start) {
  const auto add = [&](Point corner) {
    const auto position = _mesh.ToPosition(corner);
    if (corner != start && (_path.empty() || _path.back() != position)) _path.push_back(position);
  };
  const auto* view = &_views.back();
  if (const auto* const bend = BendTo(_target, *view)) add(*bend);
  for (add(view->root); view->parent >= 0; add(view->root)) view = &_views[Index(view->parent)];
  std::reverse(_path.begin(), _path.end());
}

PathSearch::Ends PathSearch::EndsOf(const NavMesh::Portal& portal) const {
  const auto end = [&](std::int32_t vertex) { return End{_mesh._vertices[Index(vertex)].position, vertex}; };
  return {end(portal.left), end(portal.right)};
}

// Ways bend where one of the four cells around a point is closed: the direction of that cell, or nothing.
PathSearch::Point PathSearch::ClosedSide(std::int32_t vertex) const {
  if (vertex < 0) return {};
  Point closed{};
  int count = 0;
  for (const auto& [rectangle, side] : _mesh._vertices[Index(vertex)].around) {
    if (_mesh.IsOpen(rectangle, _regions)) continue;
    closed = side;
    ++count;
  }
  return count == 1 ? closed : Point{};
}

}  // namespace game::lockstep
