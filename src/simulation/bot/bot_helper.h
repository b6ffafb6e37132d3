// Questions about what bots need.
#pragma once

#include "simulation/model/engine.h"

namespace game::simulation {

// Whether nobody captures yet what there is to capture in a region of the influence map.
bool IsConquerorRequired(const Frame& frame, PlayerRef player, std::int32_t regionIndex);

// The region that holds a position.
std::int32_t FromPositionToArrayIndex(FPVector3 position, std::int32_t mapSize);

}  // namespace game::simulation
