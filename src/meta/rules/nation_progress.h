// A nation's levels follow from the experience that its cards have earned.
#pragma once

#include <cstdint>

#include "meta/rules/messages.h"

namespace game {

// Where a nation stands within its level.
struct NationProgress {
  int level = 0;
  std::int64_t current = 0;
  std::int64_t target = 0;  // 0 at the last level

  float Part() const { return target > 0 ? static_cast<float>(current) / static_cast<float>(target) : 1; }
  static NationProgress Of(std::int64_t experience, const Config& config);
};

}  // namespace game
