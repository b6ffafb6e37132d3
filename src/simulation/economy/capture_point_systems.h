// Points on the map that teams fight for.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

// Forgets who stood in a point during the last tick.
class CapturePointConquerorClearSystem : public System {};

// Lets squads capture points.
class CapturePointSystem : public System, public IBattleStateSystem {};

}  // namespace game::simulation
