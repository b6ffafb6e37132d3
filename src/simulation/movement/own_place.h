#pragma once

#include "simulation/model/engine.h"

namespace game::simulation {

// Where a squad goes that is sent to the target by itself: there, or to the nearest place beside it if another squad of
// the team stands there or is on its way. Who is sent to capture something stays within reach of it.
FPVector3 FindOwnPlace(const Frame& frame, EntityRef squad, FPVector3 target);

}  // namespace game::simulation
