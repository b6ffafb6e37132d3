// Tables by level, of which the configuration may have fewer steps than a player has reached.
#pragma once

#include <algorithm>
#include <cstdint>
#include <utility>

#include "protomodel/runtime/map.h"

namespace game {

// The step's entry. Beyond the last one it is the last one's, and null where the table has a gap.
template <class T>
const T* FindReached(const protomodel::Map<std::int32_t, T>& steps, std::int32_t reached) {
  const auto last = std::ranges::max_element(steps, {}, [](const auto& step) { return step.first; });
  return last != steps.end() && last->first < reached ? &last->second : steps.Find(reached);
}

}  // namespace game
