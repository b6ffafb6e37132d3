// Systems by which buffs come, and act by themselves.
//
// The list of this tick is emptied by BuffListUpdateSystem; everything that holds for this tick is added after it.
#pragma once

#include <vector>

#include "platform/lockstep/scratch.h"
#include "platform/lockstep/system.h"
#include "simulation/buffs/effect.h"
#include "simulation/buffs/signals.h"
#include "simulation/flow/battle_state_system.h"

namespace game::simulation {

// Finds out which units are inside the zones around buildings and units.
class BuffZoneSystem : public System, public IBattleStateSystem {
 public:
  void Update(Frame& frame) override;
};

// Ends buffs that have run out, and gives those of units' states and of zones.
class BuffListUpdateSystem : public System, public IBattleStateSystem {
 public:
  void Update(Frame& frame) override;
};

// Gives the buffs of the skills that generals always have.
class PassiveSkillBuffSystem : public System, public IBattleStateSystem {
 public:
  void Update(Frame& frame) override;

 private:
  Scratch<Effect, 64> _effects;  // keeps its memory
};

// Gives the buffs of projectiles.
class BuffApplySystem : public System, public IBattleStateSystem, public ISignalOnProjectileBuffTriggered {
 public:
  void OnProjectileBuffTriggered(Frame& frame, AssetRef<ProjectileBuffData> projectileBuffDataRef,
                                 EntityRef targetRef) override;
};

class BuffImmunityProcessingSystem : public System, public IBattleStateSystem {
 public:
  void Update(Frame& frame) override;
};

// The buff is used up by what it does, as that of the next system.
class BuffImmediatelyDestroyInfrastructureSystem : public System, public IBattleStateSystem {
 public:
  void Update(Frame& frame) override;
};

class BuffResetToNeutralCapturePointSystem : public System, public IBattleStateSystem {
 public:
  void Update(Frame& frame) override;
};

// Brings the maximum of health up to date.
class HealthBuffCalculationSystem : public System {
 public:
  void Update(Frame& frame) override;
};

}  // namespace game::simulation
