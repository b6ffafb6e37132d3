/*
 * Hands the fields of the two deployment components to a Fields object as pairs of name and
 * reference, in the order in which they are declared.
 */
#include "simulation/covers/unit_deployment.h"

#include "platform/core/fields.h"

namespace game::simulation {

void UnitDeployment::Visit(Fields& fields) {
  fields("settings", settings);
  fields("deploymentTimer", deploymentTimer);
  fields("deploymentCooldownLeft", deploymentCooldownLeft);
  fields("deployed", deployed);
  fields("isDeploying", isDeploying);
}

void DeployedSquadDelayedRetreat::Visit(Fields& fields) {
  fields("lookDirection", lookDirection);
  fields("target", target);
}

}  // namespace game::simulation
