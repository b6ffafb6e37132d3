// Chance that depends on nothing but its arguments, so that scenery looks the same every time and on any thread.
#pragma once

#include <array>
#include <cstdint>

#include "platform/scene/space_math.h"

namespace game {

// A number in [0, 1).
constexpr float HashChance(std::uint32_t a, std::uint32_t b = 0) {
  a = (a * 0x9E3779B1u) ^ ((b + 0x7F4A7C15u) * 0x85EBCA6Bu);
  a = (a ^ (a >> 15)) * 0x2C1B3C6Du;
  a = (a ^ (a >> 12)) * 0x297A2D39u;
  return static_cast<float>((a ^ (a >> 15)) >> 8) / (1 << 24);
}

// Smooth hills from 0 to 1, about one unit apart, for points within 4,096 of the origin.
inline float ValueNoise(Vector2 point) {
  constexpr std::size_t kSide = 64;
  static constexpr auto kHeights = [] {
    std::array<float, kSide * kSide> heights{};
    for (unsigned i = 0; i < heights.size(); ++i) heights[i] = HashChance(i);
    return heights;
  }();
  point = point + Vector2{4096, 4096};
  const auto x = static_cast<unsigned>(point.x);
  const auto y = static_cast<unsigned>(point.y);
  const auto at = [&](unsigned i, unsigned j) { return kHeights[(x + i) % kSide + (y + j) % kSide * kSide]; };
  const auto eased = [](float part) { return part * part * (3 - 2 * part); };
  const auto u = eased(point.x - static_cast<float>(x));
  const auto v = eased(point.y - static_cast<float>(y));
  return Lerp(Lerp(at(0, 0), at(1, 0), u), Lerp(at(0, 1), at(1, 1), u), v);
}

}  // namespace game
