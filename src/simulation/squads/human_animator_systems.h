// The stances of soldiers.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

class HumanAnimatorSystemAdd : public System {};

class HumanAnimatorSystem : public System, public IBattleStateSystem {};

}  // namespace game::simulation
