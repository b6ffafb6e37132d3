/*
 * Carries out the command that switches the common minimum speed of groups off or on.
 */
#include "simulation/movement/commands.h"

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"
#include "simulation/flow/globals.h"

namespace game::simulation {

// The switch lies in the globals, so it holds for the whole battle, whoever sent the command.
void SetMinSpeedForGroupCommand::Execute(Frame& frame, PlayerRef) {
  frame.Globals<Globals>().minSpeedForGroupDisabled = minSpeedForGroupDisabled;
}

void SetMinSpeedForGroupCommand::Visit(Fields& fields) {
  fields("selected", selected);
  fields("minSpeedForGroupDisabled", minSpeedForGroupDisabled);
}

}  // namespace game::simulation
