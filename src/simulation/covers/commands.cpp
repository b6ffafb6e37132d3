#include "simulation/covers/commands.h"

#include "platform/core/fields.h"

namespace game::simulation {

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
