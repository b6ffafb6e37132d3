// Chance, for what is chosen and shown outside the simulation.
#pragma once

#include <cstdint>
#include <iterator>
#include <limits>

#include "platform/core/errors.h"

namespace game {

// Numbers from the calling thread's generator; that of the main thread is seeded at start-up. An object of the class
// is what standard algorithms take:  std::ranges::shuffle(cards, Random());
class Random {
 public:
  static void Seed(std::uint32_t seed);

  static int Between(int first, int end);             // `end` is never drawn
  static float Between(float lowest, float highest);  // both may be drawn

  using result_type = std::uint32_t;
  static constexpr result_type min() { return 0; }
  static constexpr result_type max() { return std::numeric_limits<result_type>::max(); }
  result_type operator()() const;
};

// Any one element of the list.
template <class List>
auto& GetRandom(List& list) {
  if (std::empty(list)) throw IndexOutOfRangeException("There is nothing to choose from.");
  return *std::next(std::begin(list), Random::Between(0, static_cast<int>(std::size(list))));
}

}  // namespace game
