// How configuration compares what a battle measures with a number of its own, which stands on the right.
#pragma once

#include <cstdint>

namespace game::simulation {

enum class Comparison : std::int32_t { Equal, Greater, GreaterOrEqual, Less, LessOrEqual };

}  // namespace game::simulation
