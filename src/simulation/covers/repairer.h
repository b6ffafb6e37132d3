// Units that repair others.
#pragma once

#include "simulation/buffs/effect.h"
#include "simulation/model/engine.h"

namespace game::simulation {

struct RepairerData;

struct Repairer {
  AssetRef<RepairerData> assetConfig;
  EntityRef target;
  EntityRef targetSquad;
  FP targetDistance;
  FP reloadDelay;  // seconds until it can repair again
  Bool32 repairing;
  Bool32 automatic;
  Bool32 enabled;
  Bool32 ignoreLineOfSightOnFire;

  void SetTarget(const Frame& frame, EntityRef newTarget);
  void ClearTarget() { target = {}; }

  void Visit(Fields& fields);
};

struct RepairerData : Asset {
  Effect repairEffect;
  FP repairEffectTime;
  FP repairRadius;
  FP repairReloadDelay;
  FP repairDamageLockdown;  // seconds without a fight before it begins
  FP autoRepairRange;

  FP GetRepairRange(const Frame& frame, EntityRef repairer) const;  // with its modifiers

  void Visit(Fields& fields);
};

}  // namespace game::simulation
