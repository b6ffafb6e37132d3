/*
 * Shows the movement switches to a Fields visitor, each under its own name. A switch that is added
 * to the struct needs a line here too, or visitors won't see it.
 */
#include "simulation/movement/movement_cheats.h"

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"

namespace game::simulation {

void MovementCheats::Visit(Fields& fields) {
  fields("IsStuckRegistrationOn", IsStuckRegistrationOn);
  fields("IsNavmeshCorrectionOn", IsNavmeshCorrectionOn);
  fields("UseStoppingDistanceInsteadOfAvoidanceRadius", UseStoppingDistanceInsteadOfAvoidanceRadius);
  fields("UseCustomFormationCreation", UseCustomFormationCreation);
  fields("DisableMovementForCustomFormation", DisableMovementForCustomFormation);
  fields("EnableSpawnPointCorrection", EnableSpawnPointCorrection);
}

}  // namespace game::simulation
