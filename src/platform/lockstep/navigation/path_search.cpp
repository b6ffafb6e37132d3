#include "platform/lockstep/navigation/path_search.h"

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <utility>

namespace game::lockstep {
namespace {

constexpr std::size_t kLeft = 0;
constexpr std::size_t kRight = 1;

std::size_t Index(std::int32_t value) { return static_cast<std::size_t>(value); }

bool Contains(const std::vector<std::int32_t>& all, std::int32_t one) {
  return std::find(all.begin(), all.end(), one) != all.end();
}

// Above 0 where `c` lies to the left of someone who goes from `a` to `b`.
template <class Point>
std::int64_t Turn(Point a, Point b, Point c) {
  return (std::int64_t{b.x} - a.x) * (std::int64_t{c.y} - a.y) - (std::int64_t{b.y} - a.y) * (std::int64_t{c.x} - a.x);
}

template <class Point>
std::int64_t Length(Point a, Point b) {
  const auto x = std::int64_t{b.x} - a.x;
  const auto y = std::int64_t{b.y} - a.y;
  return IntegerSqrt(static_cast<std::uint64_t>(x * x + y * y));
}

// Along the axes.
template <class Point>
std::int32_t StepsBetween(Point a, Point b) {
  return std::abs(a.x - b.x) + std::abs(a.y - b.y);
}

}  // namespace

PathSearch::PathSearch(const NavMesh& mesh) : _mesh(mesh), _arrivals(mesh._vertices.size()) {
  _parts.reserve(mesh._rectangles.size());
}

std::span<const FPVector2> PathSearch::Find(FPVector2 from, FPVector2 to, const RegionMask& regions) {
  _path.clear();
  _steps = 1;
  if (_parts.empty() || _regions != regions) FindParts(regions);
  if (!FindEnds(from, to)) return {};
  if (std::none_of(_goals.begin(), _goals.end(), [&](std::int32_t goal) { return Contains(_starts, goal); })) {
    const auto start = _mesh.ToPoint(from);
    _target = _mesh.ToPoint(to);
    if (!SearchViews(start)) return {};
    CollectCorners(start);
  }
  _path.push_back(to);
  return _path;
}

std::span<const FPVector2> PathSearch::FindAlike(FPVector2 from, FPVector2 to, const RegionMask& regions) {
  constexpr int kCheap = 100;
  if (_regions != regions) Forget();
  for (auto way = _ways.rbegin(); way != _ways.rend(); ++way)
    if (Follow(*way, from, to)) return _path;
  Find(from, to, regions);
  if (_steps > kCheap && !_path.empty()) {
    FP length;
    for (auto last = from; const auto corner : _path) length += Distance(std::exchange(last, corner), corner);
    _ways.push_back({from, _wayCorners.size(), _wayCorners.size() + _path.size(), length});
    _wayCorners.insert(_wayCorners.end(), _path.begin(), _path.end());
  }
  return _path;
}

void PathSearch::Forget() {
  _ways.clear();
  _wayCorners.clear();
}

// Goes straight to the last corner that can be seen, and from the first one on that sees the target straight there.
bool PathSearch::Follow(const Way& way, FPVector2 from, FPVector2 to) {
  const auto corners = std::span(_wayCorners).subspan(way.begin, way.end - way.begin);
  if ((Distance(from, way.from) + Distance(to, corners.back())) * 10 > way.length) return false;
  if (!IsStraight(from, way.from) || !IsStraight(corners.back(), to)) return false;  // near, but behind a wall
  auto first = corners.size() - 1;
  while (first > 0 && !IsStraight(from, corners[first - 1])) --first;
  for (auto last = first; first > 0 && last < corners.size(); ++last) {
    if (!IsStraight(corners[last - 1], to)) continue;
    const auto part = corners.subspan(first - 1, last - first + 1);
    _path.assign(part.begin(), part.end());
    _path.push_back(to);
    _steps = 1;
    return true;
  }
  return false;
}

// Follows the line from rectangle to rectangle, never back. One that changes sides along a border counts as bent.
bool PathSearch::IsStraight(FPVector2 from, FPVector2 to) const {
  const auto start = _mesh.ToPoint(from);
  const auto end = _mesh.ToPoint(to);
  const auto isCrossed = [&](const NavMesh::Portal& portal) {
    const auto ends = EndsOf(portal);
    const auto left = Turn(start, end, ends[kLeft].at);
    const auto right = Turn(start, end, ends[kRight].at);
    return left >= 0 && right <= 0 && left != right && _mesh.IsOpen(portal.behind, _regions);
  };
  for (const auto cell : _mesh.CellsAround(from)) {
    auto at = _mesh.RectangleAt(cell);
    if (!_mesh.IsOpen(at, _regions)) continue;
    while (!_mesh.Holds(at, to)) {
      const auto portals = _mesh.PortalsOf(at);
      const auto next = std::find_if(portals.begin(), portals.end(), isCrossed);
      if (next == portals.end()) break;
      at = next->behind;
    }
    if (_mesh.Holds(at, to)) return true;
  }
  return false;
}

void PathSearch::FindParts(const RegionMask& regions) {
  _regions = regions;
  _parts.assign(_mesh._rectangles.size(), -1);
  for (std::int32_t first = 0; Index(first) < _parts.size(); ++first) {
    if (_parts[Index(first)] >= 0 || !_mesh.IsOpen(first, regions)) continue;
    _parts[Index(first)] = first;
    _toFlood.push_back(first);
    while (!_toFlood.empty()) {
      const auto rectangle = _toFlood.back();
      _toFlood.pop_back();
      for (const auto& portal : _mesh.PortalsOf(rectangle)) {
        auto& part = _parts[Index(portal.behind)];
        if (part >= 0 || !_mesh.IsOpen(portal.behind, regions)) continue;
        part = first;
        _toFlood.push_back(portal.behind);
      }
    }
  }
}

// A point on a border belongs to several rectangles. Leaves those from which ways lead to the other end.
bool PathSearch::FindEnds(FPVector2 from, FPVector2 to) {
  const auto findAt = [&](FPVector2 point, std::vector<std::int32_t>& found) {
    found.clear();
    for (const auto cell : _mesh.CellsAround(point))
      if (const auto at = _mesh.RectangleAt(cell); _mesh.IsOpen(at, _regions) && !Contains(found, at))
        found.push_back(at);
  };
  const auto keepLinked = [&](std::vector<std::int32_t>& ends, const std::vector<std::int32_t>& others) {
    std::erase_if(ends, [&](std::int32_t end) {
      return std::none_of(others.begin(), others.end(),
                          [&](std::int32_t other) { return _parts[Index(end)] == _parts[Index(other)]; });
    });
  };
  findAt(from, _starts);
  findAt(to, _goals);
  keepLinked(_starts, _goals);
  keepLinked(_goals, _starts);
  return !_starts.empty();
}

// Ends with the view that lets the target be seen at the last place.
bool PathSearch::SearchViews(Point start) {
  _views.clear();
  _open.clear();
  for (const auto vertex : _arrivedAt) _arrivals[Index(vertex)] = {};
  _arrivedAt.clear();

  for (const auto rectangle : _starts)
    for (const auto& portal : _mesh.PortalsOf(rectangle))
      if (_mesh.IsOpen(portal.behind, _regions) && !Contains(_starts, portal.behind))
        Add({start, -1, EndsOf(portal), rectangle, portal.behind, -1, 0});
  for (; !_open.empty(); ++_steps) {
    std::pop_heap(_open.begin(), _open.end(), std::greater<>());
    const auto view = _open.back().view;
    _open.pop_back();
    if (Contains(_goals, _views[Index(view)].behind)) {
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
    if (IsHiddenByItself(view, ends)) continue;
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

  const auto cut = Cut(root, edge, ends);
  auto rest = ends;
  rest[1 - side] = cut;
  GoAround(index, side, rest, behind);
  // Cuts are rounded: an end that is hidden by so little counts as seen too, or both sides could lose a corner there.
  constexpr std::int32_t kTolerance = 64;
  if (StepsBetween(cut.at, ends[side].at) > kTolerance) ends[side] = cut;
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
  const auto* const bend = BendTo(view, target);
  return bend ? Length(view.root, *bend) + Length(*bend, target) : Length(view.root, target);
}

void PathSearch::CollectCorners(Point start) {
  const auto add = [&](Point corner) {
    const auto position = _mesh.ToPosition(corner);
    if (corner != start && (_path.empty() || _path.back() != position)) _path.push_back(position);
  };
  const auto* view = &_views.back();
  if (const auto* const bend = BendTo(*view, _target)) add(*bend);
  for (add(view->root); view->parent >= 0; add(view->root)) view = &_views[Index(view->parent)];
  std::reverse(_path.begin(), _path.end());
}

// From a root on the line of the view itself, other portals on that line are seen only past the view.
bool PathSearch::IsHiddenByItself(const View& view, const Ends& portal) {
  const auto distance = [&](const End& end) { return StepsBetween(view.root, end.at); };
  const auto& far = view.ends[distance(view.ends[kLeft]) < distance(view.ends[kRight]) ? kRight : kLeft];
  const auto isOnLine = [&](const End& end) { return Turn(view.root, far.at, end.at) == 0; };
  return std::all_of(view.ends.begin(), view.ends.end(), isOnLine) &&
         std::all_of(portal.begin(), portal.end(), isOnLine) &&
         std::min(distance(portal[kLeft]), distance(portal[kRight])) < distance(far);
}

// The end of the view around which the way to a target behind it bends, if it does.
const PathSearch::Point* PathSearch::BendTo(const View& view, Point target) {
  const auto& [left, right] = view.ends;
  if (left.at != view.root && Turn(view.root, left.at, target) > 0) return &left.at;
  if (right.at != view.root && Turn(view.root, right.at, target) < 0) return &right.at;
  return nullptr;
}

// Where the line from the root through a point crosses a portal, whose ends lie on different sides of it.
PathSearch::End PathSearch::Cut(Point root, Point at, const Ends& portal) {
  const auto cross = [](std::int64_t from, std::int64_t to, std::int64_t way, std::int64_t total) {
    return static_cast<std::int32_t>(from + (to - from) * way / total);
  };
  auto cut = portal[kLeft].at;
  if (cut.x == portal[kRight].at.x)
    cut.y = cross(root.y, at.y, cut.x - root.x, at.x - root.x);
  else
    cut.x = cross(root.x, at.x, cut.y - root.y, at.y - root.y);
  return {cut, -1};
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
