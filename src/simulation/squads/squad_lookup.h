// Ways from a unit or squad to what is known of the squad. Null where an entity is neither, or has gone.
#pragma once

#include "platform/lockstep/frame.h"
#include "simulation/squads/squad.h"

namespace game::simulation {

struct SquadData;

const Squad* SquadOf(const Frame& frame, EntityRef unit);
Squad* SquadOf(Frame& frame, EntityRef unit);
const SquadData* SquadDataOf(const Frame& frame, EntityRef squad);

}  // namespace game::simulation
