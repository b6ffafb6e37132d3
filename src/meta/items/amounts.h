// Arithmetic on amounts that come from outside. No input makes it undefined.
#pragma once

#include <algorithm>
#include <cmath>
#include <concepts>
#include <cstdint>

namespace game {

// A sum that is too large for the counter wraps around.
template <std::signed_integral T>
void AddWrapping(T& counter, std::int64_t amount) {
  counter = static_cast<T>(static_cast<std::uint64_t>(counter) + static_cast<std::uint64_t>(amount));
}

inline std::int64_t MultiplyWrapping(std::int64_t a, std::int64_t b) {
  return static_cast<std::int64_t>(static_cast<std::uint64_t>(a) * static_cast<std::uint64_t>(b));
}

// Multiplies in single precision and drops the fraction, as the backend does.
inline std::int64_t Scale(std::int64_t amount, float multiplier) {
  const auto product = multiplier * static_cast<float>(amount);
  return std::isnan(product) ? 0 : static_cast<std::int64_t>(std::clamp(product, -0x1p62f, 0x1p62f));
}

}  // namespace game
