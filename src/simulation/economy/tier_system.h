// The steps of the economy.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

// Ends the upgrades that are due.
class TierSystem : public System, public IBattleStateSystem {};

}  // namespace game::simulation
