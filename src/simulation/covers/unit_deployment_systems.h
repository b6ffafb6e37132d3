// Units that change between two modes, each with its own weapons, movement and sight. During a change they can do
// neither: what the new mode doesn't name stays off.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/covers/unit_deployment.h"
#include "simulation/flow/battle_state_system.h"

namespace game::simulation {

struct Squad;

// Ends the changes that are due.
class UnitDeploymentModeSwitchSystem : public System, public IBattleStateSystem, public IOnAdded<UnitDeployment> {
 public:
  void OnAdded(Frame& frame, EntityRef entity, UnitDeployment& deployment) override;
  void Update(Frame& frame) override;
};

// Lets squads retreat once they have packed up.
class DeployedSquadDelayedRetreatSystem : public System, public IBattleStateSystem {
 public:
  void Update(Frame& frame) override;
};

// Packs up units that a buff tells to, and that the player can't order to.
class UnitDeploymentAutoSwitchSystem : public System, public IBattleStateSystem {
 public:
  void Update(Frame& frame) override;
};

// Changes those of its units that are ready for it. An order that the squad has ends.
void StartSquadDeployment(Frame& frame, EntityRef squad, bool deployed);

// Whether the player may order the change to the other mode now.
bool IsUnitReadyForDeploy(const Frame& frame, EntityRef unit);
bool IsSquadReadyForDeploy(const Frame& frame, EntityRef squad);  // at least one of its units

// These are true when the squad has units that can deploy and all of them are in that state.
bool IsSquadDeployedOrDeploying(const Frame& frame, const Squad& squad);
bool IsSquadDeploying(const Frame& frame, const Squad& squad);
bool IsSquadDeployed(const Frame& frame, const Squad& squad);

bool CanDeployedUnitRetreat(const Frame& frame, EntityRef unit);
bool CanDeployedSquadRetreat(const Frame& frame, const Squad& squad);

}  // namespace game::simulation
