#include "platform/lockstep/navigation/path_search.h"

#include <algorithm>
#include <functional>

namespace game::lockstep {
namespace {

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
    const auto v = SearchViews(start);
    if (v < 0) return {};
    CollectCorners(v, start);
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
  const auto partAt = [&](Cell cell) {
    const auto rectangle = _mesh.RectangleAt(cell);
    return rectangle < 0 ? -1 : _parts[Index(rectangle)];
  };
  for (const auto goal : _mesh.CellsAround(to)) {
    const auto part = partAt(goal);
    if (part < 0) continue;
    _starts.clear();
    for (const auto start : _mesh.CellsAround(from))
      if (partAt(start) == part && !IsStart(_mesh.RectangleAt(start))) _starts.push_back(_mesh.RectangleAt(start));
    _goal = _mesh.RectangleAt(goal);
    if (!_starts.empty()) return true;
  }
  return false;
}

bool PathSearch::IsStart(std::int32_t rectangle) const {
  return std::find(_starts.begin(), _starts.end(), rectangle) != _starts.end();
}

// Looks along the shortest ways first. The first view of the target's rectangle lies on the shortest of all.
std::int32_t PathSearch::SearchViews(Point start) {
  _views.clear();
  _open.clear();
  for (const auto vertex : _arrivedAt) _arrivals[Index(vertex)] = {};
  _arrivedAt.clear();

  for (const auto rectangle : _starts)
    for (const auto& portal : _mesh.PortalsOf(rectangle))
      if (_mesh.IsOpen(portal.behind, _regions) && !IsStart(portal.behind))
        Add({start, -1, EndAt(portal.left), EndAt(portal.right), rectangle, portal.behind, -1, 0});
  for (;; ++_steps) {
    if (_open.empty()) return -1;
    std::pop_heap(_open.begin(), _open.end(), std::greater<>());
    const auto view = _open.back().view;
    _open.pop_back();
    if (_views[Index(view)].behind == _goal) return view;
    Continue(view);
  }
}

// Where the line from `root` through `at` crosses a portal, whose ends lie on different sides of it.
PathSearch::End PathSearch::Cut(Point root, Point at, const End& left, const End& right) {
  const auto cross = [](std::int64_t from, std::int64_t to, std::int64_t way, std::int64_t total) {
    return static_cast<std::int32_t>(from + (to - from) * way / total);
  };
  Point cut = left.at;
  if (left.at.x == right.at.x)
    cut.y = cross(root.y, at.y, left.at.x - root.x, at.x - root.x);
  else
    cut.x = cross(root.x, at.x, left.at.y - root.y, at.y - root.y);
  return {cut, -1};
}

// Cuts are rounded: an end that is hidden by so little counts as seen too, or a corner there could get lost to both
// sides.
PathSearch::End PathSearch::Widen(const End& cut, const End& hidden) {
  constexpr std::int32_t kTolerance = 64;
  const auto distance = std::abs(cut.at.x - hidden.at.x) + std::abs(cut.at.y - hidden.at.y);
  return distance <= kTolerance ? hidden : cut;
}

// From a root on the line of the view itself, other portals on that line are seen only past the view.
bool PathSearch::IsHidden(const View& view, Point left, Point right) {
  const auto distance = [&](Point p) { return std::abs(p.x - view.root.x) + std::abs(p.y - view.root.y); };
  const auto far = distance(view.left.at) > distance(view.right.at) ? view.left.at : view.right.at;
  const auto isOnLine = [&](Point p) { return Turn(view.root, far, p) == 0; };
  return isOnLine(view.left.at) && isOnLine(view.right.at) && isOnLine(left) && isOnLine(right) &&
         std::min(distance(left), distance(right)) < distance(far);
}

// Looks through the rectangle behind a view. Its portals, or parts of them, are seen from the same root, or else from
// the view's left or right end, if that is a corner.
void PathSearch::Continue(std::int32_t index) {
  const auto view = _views[Index(index)];
  if (view.rootVertex >= 0 && view.length > _arrivals[Index(view.rootVertex)].length) return;

  for (const auto& portal : _mesh.PortalsOf(view.behind)) {
    if (portal.behind == view.from || !_mesh.IsOpen(portal.behind, _regions)) continue;
    auto left = EndAt(portal.left);
    auto right = EndAt(portal.right);
    if (IsHidden(view, left.at, right.at)) continue;
    if (view.left.at != view.root) {
      const auto leftTurn = Turn(view.root, view.left.at, left.at);
      const auto rightTurn = Turn(view.root, view.left.at, right.at);
      if (leftTurn >= 0 && rightTurn >= 0 && leftTurn + rightTurn > 0) {
        GoAround(index, true, left, right, portal.behind);
        continue;
      }
      if (leftTurn > 0) {
        const auto cut = Cut(view.root, view.left.at, left, right);
        GoAround(index, true, left, cut, portal.behind);
        left = Widen(cut, left);
      }
    }
    if (view.right.at != view.root) {
      const auto leftTurn = Turn(view.root, view.right.at, left.at);
      const auto rightTurn = Turn(view.root, view.right.at, right.at);
      if (leftTurn <= 0 && rightTurn <= 0 && leftTurn + rightTurn < 0) {
        GoAround(index, false, left, right, portal.behind);
        continue;
      }
      if (rightTurn < 0) {
        const auto cut = Cut(view.root, view.right.at, left, right);
        GoAround(index, false, cut, right, portal.behind);
        right = Widen(cut, right);
      }
    }
    Add({view.root, view.rootVertex, left, right, view.behind, portal.behind, index, view.length});
  }
}

// A way bends only towards the closed cell at its corner. Of equally long ways to a corner the first one goes on.
void PathSearch::GoAround(std::int32_t index, bool toTheLeft, const End& left, const End& right, std::int32_t behind) {
  const auto& view = _views[Index(index)];
  const auto corner = toTheLeft ? view.left : view.right;
  const auto closed = ClosedSide(corner);
  const auto side = Turn(view.root, corner.at, Point{corner.at.x + closed.x, corner.at.y + closed.y});
  if (toTheLeft ? side <= 0 : side >= 0) return;

  const auto length = view.length + Length(view.root, corner.at);
  auto& arrival = _arrivals[Index(corner.vertex)];
  if (arrival.length < 0) _arrivedAt.push_back(corner.vertex);
  if (arrival.length < 0 || length < arrival.length)
    arrival = {length, view.rootVertex};
  else if (arrival.from != view.rootVertex)
    return;
  Add({corner.at, corner.vertex, left, right, view.behind, behind, index, length});
}

void PathSearch::Add(const View& view) {
  if (view.left.at == view.right.at) return;
  _open.push_back({view.length + LeastLength(view), static_cast<std::int32_t>(_views.size())});
  std::push_heap(_open.begin(), _open.end(), std::greater<>());
  _views.push_back(view);
}

const PathSearch::End* PathSearch::TurnTowards(const View& view, Point target) const {
  if (view.left.at != view.root && Turn(view.root, view.left.at, target) > 0) return &view.left;
  if (view.right.at != view.root && Turn(view.root, view.right.at, target) < 0) return &view.right;
  return nullptr;
}

std::int64_t PathSearch::LeastLength(const View& view) const {
  // A target on this side of the portal is as far as its mirror image behind it.
  auto target = _target;
  if (Turn(view.right.at, view.left.at, target) > 0) {
    if (view.left.at.x == view.right.at.x)
      target.x = 2 * view.left.at.x - target.x;
    else
      target.y = 2 * view.left.at.y - target.y;
  }
  const auto* const turn = TurnTowards(view, target);
  return turn ? Length(view.root, turn->at) + Length(turn->at, target) : Length(view.root, target);
}

void PathSearch::CollectCorners(std::int32_t last, Point start) {
  const auto add = [&](Point corner) {
    const auto position = _mesh.ToPosition(corner);
    if (corner != start && (_path.empty() || _path.back() != position)) _path.push_back(position);
  };
  if (const auto* const turn = TurnTowards(_views[Index(last)], _target)) add(turn->at);
  for (auto view = last; view >= 0; view = _views[Index(view)].parent) add(_views[Index(view)].root);
  std::reverse(_path.begin(), _path.end());
}

PathSearch::End PathSearch::EndAt(std::int32_t vertex) const {
  return {_mesh._vertices[Index(vertex)].position, vertex};
}

PathSearch::Point PathSearch::ClosedSide(const End& end) const {
  if (end.vertex < 0) return {};
  Point closed{};
  int count = 0;
  const auto& around = _mesh._vertices[Index(end.vertex)].around;
  for (int i = 0; i < 4; ++i) {
    if (_mesh.IsOpen(around[static_cast<std::size_t>(i)], _regions)) continue;
    closed = {i < 2 ? -1 : 1, i % 2 == 0 ? -1 : 1};
    ++count;
  }
  return count == 1 ? closed : Point{};
}

}  // namespace game::lockstep
