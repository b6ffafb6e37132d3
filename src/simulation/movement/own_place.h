#pragma once

#include <span>

#include "simulation/model/engine.h"

namespace game::simulation {

// Where a squad goes that is sent to the target by itself: there, or to the nearest place beside it if another squad of
// the team stands there or is on its way. Who is sent to capture something stays within reach of it.
FPVector3 FindOwnPlace(const Frame& frame, EntityRef squad, FPVector3 target);

// Squads that are sent to the target together have their places already. Who would stand inside another squad or behind
// a wall gets another one beside the target. So does one who can capture the target, if nobody's place is within reach.
void CorrectPlaces(Frame& frame, PlayerRef player, std::span<const EntityRef> squads, FPVector2 target);

}  // namespace game::simulation
