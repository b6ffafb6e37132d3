// Units that repair others.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

class RepairerSystem : public System, public IBattleStateSystem {};

}  // namespace game::simulation
