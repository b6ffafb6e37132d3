// How bots spread their squads over the map.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

// Keeps maps of who holds which ground.
class InfluenceMapSystem : public System, public IBattleStateSystem {};

class SceneryTroopsAllocationSystemAdd : public System {};

// By the script of the map.
class SceneryTroopsAllocationSystem : public System, public IBattleStateSystem {};

// By the threats that they see.
class TroopAllocationSystem : public System, public IBattleStateSystem {};

}  // namespace game::simulation
