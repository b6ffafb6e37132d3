// Orders about covers, deployment and repair.
#pragma once

#include <span>

#include "simulation/flow/commands.h"
#include "simulation/squads/commands.h"

namespace game::simulation {

struct InCoverCommand : AbstractUnitsCommand {
  EntityRef coverEntity;
  void Execute(Frame& frame, PlayerRef player) override;
  void Visit(Fields& fields) override;
};

struct OutOfCoverCommand : AbstractUnitsCommand {
  void Execute(Frame& frame, PlayerRef player) override;
};

struct SwitchDeploymentModeCommand : AbstractUnitsCommand {
  bool deployed = false;
  void Execute(Frame& frame, PlayerRef player) override;
  void Visit(Fields& fields) override;
};

struct RepairSquad : AbstractUnitsCommand {
  EntityRef targetRef;
  void Execute(Frame& frame, PlayerRef player) override;
  void Visit(Fields& fields) override;
};

// Sends the squads that may enter the cover to it. The entries of the others are cleared.
void MoveToCover(Frame& frame, PlayerRef player, std::span<EntityRef> squads, EntityRef cover);

}  // namespace game::simulation
