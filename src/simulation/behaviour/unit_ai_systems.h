// What steers units.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

// Ages the tasks that bots give to squads.
class UnitAISystem : public System, public IBattleStateSystem {};

// Sets up the behaviour of new units.
class PassiveAISystem : public System {};

}  // namespace game::simulation
