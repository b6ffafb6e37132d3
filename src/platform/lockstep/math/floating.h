// Between fixed-point and floating-point numbers, for views and for loading data. Simulation code can't use it: a test
// looks for floating-point instructions.
#pragma once

#include "platform/lockstep/math/fp.h"

namespace game::lockstep {

inline double ToDouble(FP value) { return static_cast<double>(value.raw) / 65536; }
inline float ToFloat(FP value) { return static_cast<float>(ToDouble(value)); }

// Rounded to the nearest value, halves away from zero.
inline FP ToFP(double value) {
  const auto scaled = value * 65536;
  return FP::FromRaw(static_cast<std::int64_t>(scaled < 0 ? scaled - 0.5 : scaled + 0.5));
}

}  // namespace game::lockstep
