#include "simulation/covers/commands.h"

#include "platform/core/fields.h"

namespace game::simulation {

// Covers can't be entered yet.
void MoveToCover(Frame&, PlayerRef, std::span<const EntityRef>, EntityRef) {}

void InCoverCommand::Visit(Fields& fields) {
  AbstractUnitsCommand::Visit(fields);
  fields("coverEntity", coverEntity);
}

void SwitchDeploymentModeCommand::Visit(Fields& fields) {
  AbstractUnitsCommand::Visit(fields);
  fields("deployed", deployed);
}

void RepairSquad::Visit(Fields& fields) {
  AbstractUnitsCommand::Visit(fields);
  fields("targetRef", targetRef);
}

}  // namespace game::simulation
