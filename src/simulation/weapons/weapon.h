// A weapon: an entity of its own, mounted on a turret.
#pragma once

#include "simulation/model/engine.h"

namespace game::simulation {

struct WeaponData;

// Times are seconds left.
struct WeaponStats {
  FP nextShootDelay;
  FP afterAimDelay;
  FP currentReloadTime;
  FP firePrepareTime;
  FP fireTime;  // for which it has been shooting
  std::int32_t currentClipAmmo = 0;
  Bool32 isPreparedToFire;
  Bool32 shadowReloading;  // in the background, while the weapon isn't needed
  std::int32_t reserved = 0;

  void ReloadInterrupt() {  // of a shadow reload only
    if (shadowReloading) currentReloadTime = 0;
    shadowReloading = false;
  }
  void Visit(Fields& fields);
};

struct Weapon {
  AssetRef<WeaponData> assetConfId;
  EntityRef entity;  // itself
  EntityRef owner;
  EntityRef target;
  FPVector3 aimPoint;
  FP targetDistance;
  FP lastFireTime;  // battle time
  WeaponStats data;
  std::int32_t sightedShots = 0;  // at the same target
  Bool32 isMain;
  Bool32 disabled;
  Bool32 targetChanged;
  Bool32 checkParabola;  // may shoot over what hides the target
  Bool32 highAngleMode;  // and does so now

  void SetTarget(EntityRef newTarget);
  void SetTarget(EntityRef newTarget, FPVector3 position);  // without a target it shoots at the position
  void ClearTarget();
  FP GetFireRange(const Frame& frame) const;
  void OnShot() { ++sightedShots; }

  void Visit(Fields& fields);

 private:
  void SetTarget(EntityRef newTarget, bool isOther, FPVector3 position);
};

}  // namespace game::simulation
