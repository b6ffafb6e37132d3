// Signals between systems about fights and buildings.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/weapons/custom_hit.h"

namespace game::simulation {

struct VoidZoneData;

struct ISignalOnHit : ISignal {
  // The hit is passed by value, so a receiver that changes it changes only its own copy.
  virtual void OnHit(Frame& frame, CustomHit hit) = 0;
};

struct ISignalOnDamage : ISignal {
  virtual void OnDamage(Frame& frame, EntityRef entity, FP damage) = 0;
};

struct ISignalOnHeal : ISignal {
  virtual void OnHeal(Frame& frame, EntityRef entity) = 0;
};

struct ISignalOnDead : ISignal {
  virtual void OnDead(Frame& frame, EntityRef entity) = 0;
};

struct ISignalOnBuildingDestroyed : ISignal {
  virtual void OnBuildingDestroyed(Frame& frame, EntityRef buildingRef) = 0;
};

struct ISignalSelfExplosionDelayPassed : ISignal {
  virtual void SelfExplosionDelayPassed(Frame& frame, EntityRef selfExplosiveSquadRef) = 0;
};

// Zones

struct ISignalSpawnVoidZone : ISignal {
  // A lifetime of 0 stands for the one in the data. VoidZoneLifetimeSystem makes no zone for data
  // it can't find.
  virtual void SpawnVoidZone(Frame& frame, PlayerRef playerRef, EntityRef shooter, AssetRef<VoidZoneData> dataAssetRef,
                             FPVector3 position, FP damageModifier, FP lifetime) = 0;
};

struct ISignalSpawnVoidZoneDelayed : ISignal {
  // When the delay has run out, VoidZoneDelayedSpawnSystem sends SpawnVoidZone with the same
  // values.
  virtual void SpawnVoidZoneDelayed(Frame& frame, PlayerRef playerRef, EntityRef shooter,
                                    AssetRef<VoidZoneData> dataAssetRef, FPVector3 position, FP damageModifier,
                                    FP lifetime, FP delay) = 0;
};

struct ISignalEnterVoidZone : ISignal {
  // Comes again in each check while a victim stands inside unrecorded, for instance because
  // playerTarget rules it out. Receivers have to bear repeats.
  virtual void EnterVoidZone(Frame& frame, EntityRef zoneRef, EntityRef victimRef) = 0;
};

struct ISignalExitVoidZone : ISignal {
  // Not sent when the victim dies or the zone ends; their records are removed directly.
  virtual void ExitVoidZone(Frame& frame, EntityRef zoneRef, EntityRef victimRef) = 0;
};

}  // namespace game::simulation
