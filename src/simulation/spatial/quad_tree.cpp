/*
 * Keeps numbered positions in a tree of quadrants. Each quadrant links its own nodes into a list
 * in order of insertion, and a search walks that list before the four children. Reset must come
 * first, as it creates the root.
 */
#include "simulation/spatial/quad_tree.h"

namespace game::simulation::detail {

void QuadTreeOfNumbers::Reset(const FPBounds2& bounds) {
  _nodes.clear();
  _quadrants.assign(1, {bounds});
}

bool QuadTreeOfNumbers::Insert(std::size_t place, FPVector2 position) {
  auto& quadrant = _quadrants[place];
  if (!quadrant.bounds.Contains(position)) return false;
  // At the greatest depth a quadrant takes any number of positions, so many equal ones cannot
  // split it forever.
  if (quadrant.count < _maxCapacity || quadrant.depth >= _maxDepth) {
    auto& link = quadrant.count++ == 0 ? quadrant.first : _nodes[static_cast<std::size_t>(quadrant.last)].next;
    link = quadrant.last = static_cast<std::int32_t>(_nodes.size());
    _nodes.push_back({position});
    return true;
  }
  // Split may move the quadrants in memory, so `quadrant` must not be used after it.
  const auto children = quadrant.children ? quadrant.children : Split(place);
  for (std::size_t i = 0; i < 4; ++i)
    if (Insert(children + i, position)) return true;
  return false;
}

// What is in the quadrant already stays there.
std::size_t QuadTreeOfNumbers::Split(std::size_t place) {
  const auto children = _quadrants.size();
  // Copies, because push_back may move the bounds they come from.
  const auto [center, extents] = _quadrants[place].bounds;
  const auto depth = _quadrants[place].depth + 1;
  const FPVector2 half{extents.x / 2, extents.y / 2};
  // This order decides which child takes a position on a shared edge, and the order of results.
  for (const int y : {-1, 1})
    for (const int x : {-1, 1}) _quadrants.push_back({{{center.x + half.x * x, center.y + half.y * y}, half}, depth});
  _quadrants[place].children = children;
  return children;
}

void QuadTreeOfNumbers::GetItemsInRadius(const Circle& circle, std::vector<std::int32_t>& found) const {
  if (!_quadrants.empty()) GetItemsInRadius(circle, _quadrants[0], found);
}

void QuadTreeOfNumbers::GetItemsInRadius(const Circle& circle, const Quadrant& quadrant,
                                         std::vector<std::int32_t>& found) const {
  // Skips the whole branch, children included.
  if (!circle.Intersects(quadrant.bounds)) return;
  for (auto number = quadrant.first; number != kNone;) {
    const auto& [position, next] = _nodes[static_cast<std::size_t>(number)];
    if (circle.Contains(position)) found.push_back(number);
    number = next;
  }
  for (std::size_t i = 0; quadrant.children && i < 4; ++i)
    GetItemsInRadius(circle, _quadrants[quadrant.children + i], found);
}

}  // namespace game::simulation::detail
