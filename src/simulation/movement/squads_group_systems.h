// Squads that move together.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

// Keeps groups together when their leaders fall.
class SquadsGroupSystem : public System, public IBattleStateSystem {};

// Measures how long squads have stood still.
class SquadMovementIdlingTimeSystem : public System {};

}  // namespace game::simulation
