// Configuration of weapons.
#pragma once

#include <utility>

#include "simulation/combat/projectile.h"
#include "simulation/model/engine.h"

namespace game::simulation {

struct WeaponData : Asset {
  FP Damage;
  FP DamageArmorPierce;
  FP CriticalChance;
  FP CriticalDamage;  // times the damage
  FP CriticalArmorPierce;
  bool mayMiss = false;
  FP OneShotChance;

  // How far shots go astray, at a distance of 100; less and less with the shots at one target
  FP horizontalSpread;
  FP verticalSpread;
  std::int32_t sightingShoots = 0;
  FP sightedSpreadModifier = 1;

  FP FireRateMax;  // seconds between two shots
  FP ReloadTimeMax;
  std::int32_t ClipAmmoMax = 0;
  FP ShadowReloadTime = 8;  // quiet seconds before it reloads unasked
  FP AimingDelay = FP::FromRaw(19660);
  FP AimingDelayAngle = 30;  // degrees to turn from which aiming takes time
  FP FireRangeMax;

  std::pair<FP, FP> GetDamageAndArmorPenetration(const Frame& frame, EntityRef owner) const;  // with its modifiers
  void Visit(Fields& fields);
};

struct SmallArmsData : WeaponData {};
struct RifleData : SmallArmsData {};
struct MachinegunData : SmallArmsData {};

struct FlamethrowerData : SmallArmsData {
  FP FireRangeWidth = 1;
  FP FireTimeMin = 1.5_fp;
  FP FireTimeMax = 3;
  AssetRef<VoidZoneData> voidZoneDataRef;
  void Visit(Fields& fields);
};

struct MortarData : WeaponData {
  simulation::ProjectileData ProjectileData;
  AssetRef<EntityPrototype> Projectile;
  bool showAOE = false;
  void Visit(Fields& fields);
};

struct CannonData : WeaponData {
  simulation::ProjectileData ProjectileData;
  AssetRef<EntityPrototype> Projectile;
  FP ProjectileMaxSpeed;
  bool showAOE = false;
  void Visit(Fields& fields);
};
struct ArtilleryCannonData : CannonData {};

struct RocketLauncherData : WeaponData {
  simulation::ProjectileData ProjectileData;
  AssetRef<EntityPrototype> Projectile;
  FP ProjectileMaxSpeed;
  bool showAOE = false;
  std::vector<FPVector3> firePointPositions;  // of its tubes
  void Visit(Fields& fields);
};

// Costs the squad that fires it.
struct DisbandWeaponData : WeaponData {};

struct BlockedWeaponsToDamagePropsData : Asset {
  std::vector<AssetRef<WeaponData>> blockedWeapons;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
