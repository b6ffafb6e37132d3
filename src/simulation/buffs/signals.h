// Signals between systems about buffs.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

struct ProjectileBuffData;

struct ISignalOnProjectileBuffTriggered : ISignal {
  virtual void OnProjectileBuffTriggered(Frame& frame, AssetRef<ProjectileBuffData> projectileBuffDataRef,
                                         EntityRef targetRef) = 0;
};

// The condition of a card's skill has come true for the target; `conditional` as long as it stays so.
struct ISignalOnTriggerFire : ISignal {
  virtual void OnTriggerFire(Frame& frame, EntityRef targetRef, EntityRef triggerRef, bool conditional) = 0;
};

}  // namespace game::simulation
