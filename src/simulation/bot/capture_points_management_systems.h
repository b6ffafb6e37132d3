// Which points bots send their squads to.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

class CapturePointsManagementSystemAdd : public System {};

class CapturePointsManagementSystem : public System, public IBattleStateSystem {};

}  // namespace game::simulation
