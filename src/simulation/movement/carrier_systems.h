// Units inside carriers, which stay with them.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

class UnitEnterPositionCorrectionForCarriersSystem : public System, public IBattleStateSystem {};

class UnitPositionCorrectionForCarriersSystem : public System, public IBattleStateSystem {};

}  // namespace game::simulation
