// A list of at most so many values, which asks for no memory of its own.
#pragma once

#include <array>
#include <cstddef>
#include <span>

namespace game::simulation {

template <class T, std::size_t kMost>
class ShortList {
 public:
  bool IsFull() const { return _count == kMost; }
  void Add(const T& value) { _values.at(_count++) = value; }
  std::span<T> All() { return std::span(_values).first(_count); }
  std::span<const T> All() const { return std::span(_values).first(_count); }

 private:
  std::array<T, kMost> _values;
  std::size_t _count = 0;
};

}  // namespace game::simulation
