// Units that change between two modes.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

// Ends the changes that are due.
class UnitDeploymentModeSwitchSystem : public System, public IBattleStateSystem {};

// Lets squads retreat once they have packed up.
class DeployedSquadDelayedRetreatSystem : public System, public IBattleStateSystem {};

// Changes units that need no order for it.
class UnitDeploymentAutoSwitchSystem : public System, public IBattleStateSystem {};

}  // namespace game::simulation
