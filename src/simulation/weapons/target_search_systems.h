// Entities that shoot, and their search for targets.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/weapons/damager.h"

namespace game::simulation {

// Gives damagers their weapons, and takes them away.
class DamagerSystemAddRemove : public System, public IOnAdded<Damager>, public IOnRemoved<Damager> {
 public:
  void OnAdded(Frame& frame, EntityRef entity, Damager& damager) override;
  void OnRemoved(Frame& frame, EntityRef entity, Damager& damager) override;
};

// Keeps their targets up to date. Those that are automatic, and the sub-weapons of others, get targets here too; units
// get theirs from their behaviour.
class DamagerSystem : public System, public IBattleStateSystem {
 public:
  void Update(Frame& frame) override;
};

// Removes requests whose unit is gone.
class DamagerTargetSearchRequestInvalidateSystem : public System {
 public:
  void Update(Frame& frame) override;
};

// Answers the requests: new ones at once, others in every third tick.
class DamagerTargetSearchRequestSystem : public System {
 public:
  void Update(Frame& frame) override;
};

}  // namespace game::simulation
