// Small formulas of bars, gauges and scrolling pictures.
#pragma once

#include <algorithm>
#include <cmath>
#include <concepts>
#include <ranges>

namespace game {

// Where the value lies between the two, from 0 to 1 and beyond.
constexpr float Normalize(float value, float min, float max) { return (value - min) / (max - min); }
constexpr float Normalize0(float value, float max) { return value / max; }
constexpr float NormalizeClamp01(float value, float min, float max) {
  return std::clamp(Normalize(value, min, max), 0.f, 1.f);
}

// The sum; when that leaves the range, the range's other end.
constexpr float Reflective(float value, float additive, float min = 0, float max = 1) {
  const auto sum = value + additive;
  return sum > max ? min : sum < min ? max : sum;
}

// Whether they are nearer than the nth decimal, the ninth at most. With no decimals nothing is.
inline bool EqualsNDigitPrecision(float left, float right, int n) {
  constexpr float kTrailingDigits[] = {0, 1e-1f, 1e-2f, 1e-3f, 1e-4f, 1e-5f, 1e-6f, 1e-7f, 1e-8f, 1e-9f};
  return std::abs(left - right) < kTrailingDigits[std::clamp(n, 0, 9)];
}

// The sum of what the selector makes of each value.
template <std::ranges::input_range Values, class Selector, std::floating_point T = std::ranges::range_value_t<Values>>
T Sum(const Values& values, Selector selector) {
  T sum = 0;
  for (const T value : values) sum += selector(value);
  return sum;
}

// The root of the mean of the squares.
template <std::ranges::sized_range Values, std::floating_point T = std::ranges::range_value_t<Values>>
T CalculateRMS(const Values& values) {
  const T squares = Sum(values, [](T value) { return value * value; });
  return std::sqrt(squares / static_cast<T>(std::ranges::size(values)));
}

}  // namespace game
