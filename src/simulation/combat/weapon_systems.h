// Weapons and their turrets.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

// Aims, fires and reloads.
class WeaponSystem : public System, public IBattleStateSystem {};

// Reloads the weapons that aren't in use.
class ShadowWeaponReloadSystem : public System {};

}  // namespace game::simulation
