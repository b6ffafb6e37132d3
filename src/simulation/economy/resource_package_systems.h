// Packages of supply that appear on the map.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

// Sets up the places of the map.
class ResourcePackagePointsSystemAdd : public System {};

// Forgets who stood at a package during the last tick.
class ResourcePackagePointConquerorClearSystem : public System {};

class ResourcePackagePointsSpawnSystem : public System, public IBattleStateSystem {};

class ResourcePackagePointsConquerSystem : public System, public IBattleStateSystem {};

}  // namespace game::simulation
