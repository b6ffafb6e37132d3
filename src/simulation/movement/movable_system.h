// How units move.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

// Moves units where navigation leads them.
class MovableSystem : public System, public IBattleStateSystem {};

}  // namespace game::simulation
