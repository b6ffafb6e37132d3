// Finds things near a place among many that move: built anew in every tick, without new memory once it has grown.
//
//   QuadTree<Item> tree(8, 5);
//   tree.Reset(mapBounds);
//   for (...) tree.Insert(item, position);
//   tree.GetItemsInRadius({place, radius}, results, [&](const Item& item) { return item.team != team; });
//
// All devices find the same things in the same order.
#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "simulation/spatial/circle.h"

namespace game::simulation {

namespace detail {

// The tree without the things in it, which it numbers.
class QuadTreeOfNumbers {
 public:
  QuadTreeOfNumbers(std::int32_t maxCapacity, std::int32_t maxDepth) : _maxCapacity(maxCapacity), _maxDepth(maxDepth) {}

  void Reset(const FPBounds2& bounds);
  bool Insert(std::int32_t number, FPVector2 position) { return _count > 0 && Insert(0, {number, position}); }
  void GetItemsInRadius(const Circle& circle, std::vector<std::int32_t>& found) const;

 private:
  struct Node {
    std::int32_t number;
    FPVector2 position;
  };
  struct Quadrant {
    FPBounds2 bounds;
    std::int32_t depth = 0;
    std::size_t children = 0;  // the first of four; 0 before it is split
    std::vector<Node> nodes;
  };

  bool Insert(std::size_t place, const Node& node);
  std::size_t Split(std::size_t place);
  void Add(const FPBounds2& bounds, std::int32_t depth);
  void GetItemsInRadius(const Circle& circle, const Quadrant& quadrant, std::vector<std::int32_t>& found) const;

  const std::int32_t _maxCapacity;
  const std::int32_t _maxDepth;
  std::vector<Quadrant> _quadrants;  // beyond those in use they wait with their memory
  std::size_t _count = 0;
};

}  // namespace detail

template <class T>
class QuadTree {
 public:
  // A quadrant that holds so many things splits, until it has been done so often.
  QuadTree(std::int32_t maxCapacity, std::int32_t maxDepth) : _tree(maxCapacity, maxDepth) {}

  void Reset(const FPBounds2& bounds) {
    _items.clear();
    _tree.Reset(bounds);
  }
  // What lies outside the bounds is left out.
  void Insert(T item, FPVector2 position) {
    if (_tree.Insert(static_cast<std::int32_t>(_items.size()), position)) _items.push_back(std::move(item));
  }

  // Adds the things in the circle that the filter accepts to the results.
  template <class Filter>
  void GetItemsInRadius(const Circle& circle, std::vector<T>& results, const Filter& isWanted) {
    _found.clear();
    _tree.GetItemsInRadius(circle, _found);
    for (const auto number : _found)
      if (const auto& item = _items[static_cast<std::size_t>(number)]; isWanted(item)) results.push_back(item);
  }
  void GetItemsInRadius(const Circle& circle, std::vector<T>& results) {
    GetItemsInRadius(circle, results, [](const T&) { return true; });
  }

 private:
  detail::QuadTreeOfNumbers _tree;
  std::vector<T> _items;
  std::vector<std::int32_t> _found;
};

}  // namespace game::simulation
