// Squads that fly or drive in.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

// Moves the units along their curves.
class UnitDelayedAppearSystem : public System {};

// Tells when all units of a squad have arrived.
class SquadDelayedAppearCheckSystem : public System {};

}  // namespace game::simulation
