// Systems of projectiles between a weapon and its target.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

// Asks physics what stands in the way of projectiles.
class ProjectileHitSystem : public System {
 public:
  void Update(Frame& frame) override;
};

// Moves projectiles and lets them hit. They pass through their own side and through units that evade them.
class ProjectileSystem : public System, public IBattleStateSystem {
 public:
  void Update(Frame& frame) override;
};

}  // namespace game::simulation
