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
  void Visit(Fields& fields);
};

struct RepairerData : Asset {
  Effect repairEffect;
  FP repairEffectTime;
  FP repairRadius;
  FP repairReloadDelay;
  FP repairDamageLockdown;  // seconds without a fight before it begins
  FP autoRepairRange;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
