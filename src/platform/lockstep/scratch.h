// A list that a system fills and empties again and again. It begins with more room than battles need, so that no tick
// asks for memory; pages that are never written to cost none.
#pragma once

#include <cstddef>
#include <vector>

namespace game::lockstep {

template <class T, std::size_t kRoom = 1024>
class Scratch : public std::vector<T> {
 public:
  Scratch() { this->reserve(kRoom); }
};

}  // namespace game::lockstep
