// What flies from a weapon to its target.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

// Asks physics what stands in the way of projectiles.
class ProjectileHitSystem : public System {};

// Moves projectiles and lets them hit.
class ProjectileSystem : public System, public IBattleStateSystem {};

}  // namespace game::simulation
