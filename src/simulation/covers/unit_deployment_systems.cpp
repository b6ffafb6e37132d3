#include "simulation/covers/unit_deployment_systems.h"

namespace game::simulation {

// Nobody deploys yet.
bool IsSquadDeployedOrDeploying(const Frame&, const Squad&) { return false; }
bool IsSquadDeploying(const Frame&, const Squad&) { return false; }
bool IsSquadDeployed(const Frame&, const Squad&) { return false; }
bool CanDeployedSquadRetreat(const Frame&, const Squad&) { return true; }

}  // namespace game::simulation
