#pragma once

#include <cstddef>
#include <functional>
#include <list>
#include <unordered_map>

#include "platform/core/errors.h"

namespace game {

// A set that keeps its elements in the order in which they were added.
template <class T, class Hash = std::hash<T>, class Equal = std::equal_to<T>>
class OrderedSet {
 public:
  OrderedSet() = default;
  // Moved only: a copy would still point into this one's list.
  OrderedSet(OrderedSet&&) noexcept = default;
  OrderedSet& operator=(OrderedSet&&) noexcept = default;

  // False, and no change, when an equal element is there.
  bool Add(const T& item) {
    if (Contains(item)) return false;
    _nodes.emplace(item, _order.insert(_order.end(), item));
    return true;
  }

  bool Remove(const T& item) {
    const auto found = _nodes.find(item);
    if (found == _nodes.end()) return false;
    _order.erase(found->second);
    _nodes.erase(found);
    return true;
  }

  bool Contains(const T& item) const { return _nodes.contains(item); }
  std::size_t Count() const { return _nodes.size(); }

  const T& First() const {
    if (_order.empty()) throw InvalidOperationException("The OrderedSet is empty.");
    return _order.front();
  }

  void Clear() {
    _nodes.clear();
    _order.clear();
  }

  auto begin() const { return _order.begin(); }
  auto end() const { return _order.end(); }

 private:
  std::list<T> _order;
  std::unordered_map<T, typename std::list<T>::const_iterator, Hash, Equal> _nodes;
};

}  // namespace game
