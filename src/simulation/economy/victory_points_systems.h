// How teams lose victory points.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

// In time, and to whoever holds more points.
class VictoryPointsSystem : public System, public IBattleStateSystem {};

// For each point that the others hold.
class VPDeductingPerPointSystem : public System, public IBattleStateSystem {};

}  // namespace game::simulation
