// Covers and the squads in them.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

// Sets up new covers and cleans up after destroyed ones.
class CoverSystemAdd : public System {};

// Destroys covers that have no health left.
class CoverSystem : public System, public IBattleStateSystem {};

}  // namespace game::simulation
