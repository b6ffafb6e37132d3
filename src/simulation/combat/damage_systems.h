// Hits and healing: a hit is an entity of its own until it is applied.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/combat/damageable.h"
#include "simulation/flow/battle_state_system.h"

namespace game::simulation {

// Gives new entities their health.
class DamageableSystemAddRemove : public System, public IOnAdded<Damageable> {
 public:
  void OnAdded(Frame& frame, EntityRef entity, Damageable& damageable) override;
};

// Heals everything alive that can be damaged.
class DamageableSystem : public System, public IBattleStateSystem {
 public:
  void Update(Frame& frame) override;
};

// Applies each hit once. What a squad is hit by, all its units share; a squad in a cover is hit through the cover.
class CustomHitApplySystem : public System {
 public:
  void Update(Frame& frame) override;
};

// Destroys the hits that were applied.
class CustomHitCleanupSystem : public System {
 public:
  void Update(Frame& frame) override;
};

}  // namespace game::simulation
