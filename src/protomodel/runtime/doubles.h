// The lists of doubles in messages.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <utility>

namespace protomodel {

// A vector in the room that the stock library has for such a list, which is a third less than std::vector's.
class Doubles {
 public:
  using value_type = double;

  Doubles() = default;
  Doubles(const Doubles& other) {
    reserve(other._size);
    for (const double value : other) emplace_back() = value;
  }
  Doubles(Doubles&& other) noexcept { Swap(other); }
  Doubles& operator=(Doubles other) noexcept {
    Swap(other);
    return *this;
  }
  ~Doubles() { delete[] _values; }

  bool empty() const { return _size == 0; }
  std::size_t size() const { return _size; }
  const double* begin() const { return _values; }
  const double* end() const { return _values + _size; }
  double operator[](std::size_t at) const { return _values[at]; }

  void clear() { _size = 0; }
  double& emplace_back() {
    reserve(_size + 1);
    return _values[_size++] = 0;
  }
  void reserve(std::size_t size) {
    if (size <= _capacity) return;
    const auto capacity = std::max(static_cast<std::uint32_t>(size), 2 * _capacity + 1);
    auto* const values = new double[capacity];
    std::copy(begin(), end(), values);
    delete[] std::exchange(_values, values);
    _capacity = capacity;
  }

 private:
  void Swap(Doubles& other) noexcept {
    std::swap(_values, other._values);
    std::swap(_size, other._size);
    std::swap(_capacity, other._capacity);
  }

  double* _values = nullptr;
  std::uint32_t _size = 0;
  std::uint32_t _capacity = 0;
};

}  // namespace protomodel
