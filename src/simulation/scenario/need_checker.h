// Tests conditions on a running battle, for one player.
#pragma once

#include <span>

#include "simulation/scenario/need.h"

namespace game::simulation {

// A condition of a kind that a battle can't test counts as true.
bool CheckNeed(const Frame& frame, const Need& need, PlayerRef player);

enum class NeedMode { All, Any };
// An empty list of conditions holds.
bool CheckNeed(const Frame& frame, std::span<const Need> needs, NeedMode mode, PlayerRef player);

// Comparisons with the numbers of a condition, which other checks of the client use as well.
bool CompareValue(const Need& need, std::int32_t value);
bool CompareCount(const Need& need, std::int32_t count);
bool CompareFPValue(const Need& need, FP value);

}  // namespace game::simulation
