// Finds things near a place among many that move: built anew in every tick, without asking for memory.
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

#include "platform/lockstep/scratch.h"
#include "simulation/spatial/circle.h"

namespace game::simulation {

namespace detail {

// The tree without the things in it, which it numbers.
class QuadTreeOfNumbers {
 public:
  QuadTreeOfNumbers(std::int32_t maxCapacity, std::int32_t maxDepth) : _maxCapacity(maxCapacity), _maxDepth(maxDepth) {}

  void Reset(const FPBounds2& bounds);
  // What it takes gets the next number, from 0 on.
  bool Insert(FPVector2 position) { return !_quadrants.empty() && Insert(0, position); }
  void GetItemsInRadius(const Circle& circle, std::vector<std::int32_t>& found) const;

 private:
  static constexpr std::int32_t kNone = -1;

  struct Node {
    FPVector2 position;
    std::int32_t next = kNone;  // in its quadrant
  };
  struct Quadrant {
    FPBounds2 bounds;
    std::int32_t depth = 0;
    std::size_t children = 0;  // the first of four; 0 before it is split
    std::int32_t count = 0;
    std::int32_t first = kNone;
    std::int32_t last = kNone;
  };

  bool Insert(std::size_t place, FPVector2 position);
  std::size_t Split(std::size_t place);
  void GetItemsInRadius(const Circle& circle, const Quadrant& quadrant, std::vector<std::int32_t>& found) const;

  const std::int32_t _maxCapacity;
  const std::int32_t _maxDepth;
  Scratch<Quadrant> _quadrants;
  Scratch<Node> _nodes;  // by number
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
    if (_tree.Insert(position)) _items.push_back(std::move(item));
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
  Scratch<T> _items;
  Scratch<std::int32_t> _found;
};

}  // namespace game::simulation
