// Zones on the ground that harm whoever is in them.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/combat/signals.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/squads/signals.h"

namespace game::simulation {

// Tells who goes in and out.
class VoidZoneDistanceCheckSystem : public System, public IBattleStateSystem {
 public:
  void Update(Frame& frame) override;
};

// Keeps who is in which zones, and hits each of them once a period.
class VoidZoneDamageSystem : public System,
                             public IBattleStateSystem,
                             public ISignalEnterVoidZone,
                             public ISignalExitVoidZone,
                             public ISignalOnUnitDeath,
                             public ISignalOnBuildingDestroyed {
 public:
  void OnInit(Frame& frame) override;
  void Update(Frame& frame) override;
  void EnterVoidZone(Frame& frame, EntityRef zoneRef, EntityRef victimRef) override;
  void ExitVoidZone(Frame& frame, EntityRef zoneRef, EntityRef victimRef) override;
  void OnUnitDeath(Frame& frame, EntityRef unitRef) override;
  void OnBuildingDestroyed(Frame& frame, EntityRef buildingRef) override;
};

// Makes zones, and ends them.
class VoidZoneLifetimeSystem : public System, public IBattleStateSystem, public ISignalSpawnVoidZone {
 public:
  void Update(Frame& frame) override;
  void SpawnVoidZone(Frame& frame, PlayerRef playerRef, EntityRef shooter, AssetRef<VoidZoneData> dataAssetRef,
                     FPVector3 position, FP damageModifier, FP lifetime) override;
};

class VoidZoneDelayedSpawnSystem : public System, public ISignalSpawnVoidZoneDelayed {
 public:
  void Update(Frame& frame) override;
  void SpawnVoidZoneDelayed(Frame& frame, PlayerRef playerRef, EntityRef shooter, AssetRef<VoidZoneData> dataAssetRef,
                            FPVector3 position, FP damageModifier, FP lifetime, FP delay) override;
};

// Leaves zones behind where units die.
class DeathVoidZoneSpawnSystem : public System {
 public:
  void Update(Frame& frame) override;
};

}  // namespace game::simulation
