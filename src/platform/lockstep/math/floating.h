// Conversions between fixed-point and floating-point numbers, for views. Simulation code can't use it: a test
// looks for floating-point instructions.
#pragma once

#include "platform/lockstep/math/fp.h"

namespace game::lockstep {

inline double ToDouble(FP value) { return static_cast<double>(value.raw) / 65536; }
inline float ToFloat(FP value) { return static_cast<float>(ToDouble(value)); }

// In single precision, the rest cut off.
inline FP ToFP(double value) { return FP::FromRaw(static_cast<std::int64_t>(static_cast<float>(value) * 65536)); }

}  // namespace game::lockstep
