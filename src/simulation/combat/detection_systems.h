// Who sees what.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

struct Team;

// Asks physics what stands before and behind vehicles.
class SideRaycastsSystem : public System {};

// Asks physics whether damagers see their targets.
class DamagerLoSRaycastSystem : public System {};

// Finds out what each team sees.
class DetectionSystem : public System {};

// Shows whoever hits something for a while.
class HighlightSystem : public System, public IBattleStateSystem {};

// At the end of the fight, shows the places that decided it.
void HighlightBuilding(Frame& frame, const Team& defeated);

}  // namespace game::simulation
