// What squads can be ordered to do.
#pragma once

#include "simulation/model/engine.h"

namespace game::simulation {

void AttackTargetCommand(Frame& frame, EntityRef squad, EntityRef target);

// Ends the squad with its units, without a fight.
void Disband(Frame& frame, EntityRef squad);

}  // namespace game::simulation
