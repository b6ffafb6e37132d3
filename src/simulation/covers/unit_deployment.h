// Units that change between two modes, such as driving and shooting.
#pragma once

#include "simulation/model/engine.h"

namespace game::simulation {

struct UnitDeploymentData;

struct UnitDeployment {
  AssetRef<UnitDeploymentData> settings;
  FP deploymentTimer;         // seconds left of a change
  FP deploymentCooldownLeft;  // until it may change by itself
  Bool32 deployed;            // or about to be
  Bool32 isDeploying;
  void Visit(Fields& fields);
};

// A squad that retreats as soon as it has packed up.
struct DeployedSquadDelayedRetreat {
  FPVector3 lookDirection;
  FPVector3 target;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
