// Covers and the squads in them.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

struct Cover;
struct CustomHit;

// Sets up new covers and cleans up after destroyed ones.
class CoverSystemAdd : public System {};

// Destroys covers that have no health left.
class CoverSystem : public System, public IBattleStateSystem {};

// The share of a hit that the cover keeps off from those inside, and from itself.
FP GetDamageAbsorption(const Frame& frame, const Cover& cover, const CustomHit& hit);

}  // namespace game::simulation
