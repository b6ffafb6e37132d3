// Zones on the ground that harm whoever is in them.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

// Tells who goes in and out.
class VoidZoneDistanceCheckSystem : public System, public IBattleStateSystem {};

class VoidZoneDamageSystem : public System, public IBattleStateSystem {};

// Makes zones, and ends them.
class VoidZoneLifetimeSystem : public System, public IBattleStateSystem {};

class VoidZoneDelayedSpawnSystem : public System {};

// Leaves zones behind where units die.
class DeathVoidZoneSpawnSystem : public System {};

}  // namespace game::simulation
