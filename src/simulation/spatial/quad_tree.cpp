#include "simulation/spatial/quad_tree.h"

namespace game::simulation::detail {

void QuadTreeOfNumbers::Reset(const FPBounds2& bounds) {
  _count = 0;
  Add(bounds, 0);
}

void QuadTreeOfNumbers::Add(const FPBounds2& bounds, std::int32_t depth) {
  if (_count == _quadrants.size()) _quadrants.emplace_back();
  auto& quadrant = _quadrants[_count++];
  quadrant.bounds = bounds;
  quadrant.depth = depth;
  quadrant.children = 0;
  quadrant.nodes.clear();
}

bool QuadTreeOfNumbers::Insert(std::size_t place, const Node& node) {
  auto& quadrant = _quadrants[place];
  if (!quadrant.bounds.Contains(node.position)) return false;
  if (static_cast<std::int32_t>(quadrant.nodes.size()) < _maxCapacity || quadrant.depth >= _maxDepth) {
    quadrant.nodes.push_back(node);
    return true;
  }
  const auto children = quadrant.children ? quadrant.children : Split(place);
  for (std::size_t i = 0; i < 4; ++i)
    if (Insert(children + i, node)) return true;
  return false;
}

// What is in the quadrant already stays there.
std::size_t QuadTreeOfNumbers::Split(std::size_t place) {
  const auto children = _count;
  const auto [center, extents] = _quadrants[place].bounds;
  const auto depth = _quadrants[place].depth + 1;
  const FPVector2 half{extents.x / 2, extents.y / 2};
  for (const int y : {-1, 1})
    for (const int x : {-1, 1}) Add({{center.x + half.x * x, center.y + half.y * y}, half}, depth);
  _quadrants[place].children = children;
  return children;
}

void QuadTreeOfNumbers::GetItemsInRadius(const Circle& circle, std::vector<std::int32_t>& found) const {
  if (_count) GetItemsInRadius(circle, _quadrants[0], found);
}

void QuadTreeOfNumbers::GetItemsInRadius(const Circle& circle, const Quadrant& quadrant,
                                         std::vector<std::int32_t>& found) const {
  if (!circle.Intersects(quadrant.bounds)) return;
  for (const auto& node : quadrant.nodes)
    if (circle.Contains(node.position)) found.push_back(node.number);
  for (std::size_t i = 0; quadrant.children && i < 4; ++i)
    GetItemsInRadius(circle, _quadrants[quadrant.children + i], found);
}

}  // namespace game::simulation::detail
