// Squads and their units.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

// Sets up new units.
class UnitSystemAdd : public System {};

// Runs the units' behaviour and lets go of dead ones.
class UnitSystem : public System, public IBattleStateSystem {};

// Sets up new squads.
class SquadInitSystem : public System {};

// Sums up squads, reinforces them and reports their end.
class SquadSystem : public System, public IBattleStateSystem {};

}  // namespace game::simulation
