// Units that change between two modes.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

struct Squad;

// Ends the changes that are due.
class UnitDeploymentModeSwitchSystem : public System, public IBattleStateSystem {};

// Lets squads retreat once they have packed up.
class DeployedSquadDelayedRetreatSystem : public System, public IBattleStateSystem {};

// Changes units that need no order for it.
class UnitDeploymentAutoSwitchSystem : public System, public IBattleStateSystem {};

// Of the squad's units that can deploy: whether there are any, and all are so.
bool IsSquadDeployedOrDeploying(const Frame& frame, const Squad& squad);
bool IsSquadDeploying(const Frame& frame, const Squad& squad);
bool IsSquadDeployed(const Frame& frame, const Squad& squad);
bool CanDeployedSquadRetreat(const Frame& frame, const Squad& squad);

}  // namespace game::simulation
