// Of the interface's pointers the mouse is the first one, and each finger is one.
#pragma once

#include <cstddef>

namespace game {

// While this lives, PointerInput is about that pointer. Otherwise it is about the first one.
class PointerTurn {
 public:
  static constexpr std::size_t kPointers = 10;

  explicit PointerTurn(std::size_t pointer);
  ~PointerTurn();
  PointerTurn(const PointerTurn&) = delete;

 private:
  std::size_t _before;
};

}  // namespace game
