// The random choice by weight that drops, offers and quests share.
#pragma once

#include <functional>
#include <ranges>

#include "platform/core/random.h"

namespace game {

// Draws a number from 0 to the total, both included, in single precision.
inline double DrawUpTo(double total) { return Random::Between(0.0f, static_cast<float>(total)); }

// Returns the position of the chosen candidate. That is the list's end when it is empty, and very rarely when rounding
// has left the drawn number above the sum of the weights.
template <std::ranges::common_range List, class WeightOf>
auto DrawByWeight(List& candidates, WeightOf weightOf) {
  double total = 0;
  for (const auto& candidate : candidates) total += std::invoke(weightOf, candidate);
  auto rest = DrawUpTo(total);
  auto chosen = candidates.begin();
  while (chosen != candidates.end() && (rest -= std::invoke(weightOf, *chosen)) > 0) ++chosen;
  return chosen;
}

}  // namespace game
