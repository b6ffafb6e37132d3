// What happens when something dies.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

// Counts down to explosions.
class SelfExplosiveDelaySystem : public System, public IBattleStateSystem {};

// Lets units explode.
class SelfExplosiveSystem : public System, public IBattleStateSystem {};

// Does what the dead had prepared for their death.
class DeathSystem : public System, public IBattleStateSystem {};

}  // namespace game::simulation
