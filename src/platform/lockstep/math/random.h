// The battle's random numbers. The generator is part of the frame: every draw changes it. Compilers evaluate arguments
// in different orders, so each draw stands in a statement of its own.
#pragma once

#include <cstdint>

#include "platform/lockstep/math/fp.h"

namespace game::lockstep {

class Random {
 public:
  Random() = default;
  explicit Random(std::int32_t seed) : _state(static_cast<std::uint32_t>(seed)) {}

  // From 0 up to, but not including, 1.
  FP Next() { return FP::FromRaw(static_cast<std::int64_t>(Bits() >> 48)); }
  // From 0 to 1, both possible.
  FP NextInclusive() { return NextInclusive(0, 1); }
  // From min up to, but not including, max; min where there is nothing between them.
  std::int32_t Next(std::int32_t min, std::int32_t max) {
    return static_cast<std::int32_t>(min + static_cast<std::int64_t>(Below(std::int64_t{max} - min)));
  }
  FP Next(FP min, FP max) { return FP::FromRaw(min.raw + static_cast<std::int64_t>(Below((max - min).raw))); }
  FP NextInclusive(FP min, FP max) { return Next(min, max + FP::kEpsilon); }

 private:
  std::uint64_t Bits() {
    auto bits = _state += 0x9E3779B97F4A7C15;
    bits = (bits ^ bits >> 30) * 0xBF58476D1CE4E5B9;
    bits = (bits ^ bits >> 27) * 0x94D049BB133111EB;
    return bits ^ bits >> 31;
  }
  // Draws also where there is nothing to choose, so that the order of draws doesn't depend on the range.
  std::uint64_t Below(std::int64_t end) {
    const auto bits = Bits();
    return end > 0 ? bits % static_cast<std::uint64_t>(end) : 0;
  }

  std::uint64_t _state = 0;
};

}  // namespace game::lockstep
