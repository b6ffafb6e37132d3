// Areas that damage whoever touches them.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

class DamageAreaSystemAdd : public System {};

class DamageAreaSystem : public System {};

}  // namespace game::simulation
