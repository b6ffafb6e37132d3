// Configuration of weapons, and how each kind shoots.
#pragma once

#include <optional>
#include <vector>

#include "simulation/weapons/custom_hit.h"
#include "simulation/weapons/projectile.h"
#include "simulation/weapons/weapon.h"

namespace game::lockstep {
struct Hit;
}

namespace game::simulation {

struct ParamModifier;
struct Turret;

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
  FP ShadowReloadTime = 8;              // quiet seconds before it reloads unasked
  FP AimingDelay = FP::FromRaw(19660);  // 0.3
  FP AimingDelayAngle = 30;             // degrees to turn from which aiming takes time
  FP FireRangeMax;

  // The plain values, without the card's upgrades.
  FP GetBaseFireRate() const { return FireRateMax; }
  FP GetBaseFireRange() const { return FireRangeMax; }
  FP GetBaseReloadTime() const { return ReloadTimeMax; }
  FP GetBaseArmorPierce() const { return DamageArmorPierce; }
  FP GetBaseCriticalDamage() const { return CriticalDamage; }
  FP GetBaseCriticalChance() const { return CriticalChance; }
  static ParamModifier GetFireRateModifier(const Frame& frame, EntityRef owner);
  static ParamModifier GetFireRangeModifier(const Frame& frame, EntityRef owner);
  static ParamModifier GetReloadTimeModifier(const Frame& frame, EntityRef owner);
  static ParamModifier GetArmorPierceModifier(const Frame& frame, EntityRef owner);

  // The weapon's power in the hands of an owner: with his card, rank and buffs.
  struct Power {
    FP damage, penetration;
  };
  FP GetFireRange(const Frame& frame, EntityRef owner) const;
  FP GetNextShootDelay(const Frame& frame, EntityRef owner) const;
  FP GetReloadTimeModified(const Frame& frame, EntityRef owner) const;
  FP GetArmorPierce(const Frame& frame, EntityRef owner) const;
  FP GetCriticalChance(const Frame& frame, EntityRef owner) const;
  Power GetDamageAndArmorPenetration(const Frame& frame, EntityRef owner) const;
  Power GetCriticalDamageAndArmorPenetration(const Frame& frame, EntityRef owner) const;

  // Where a shot goes that is aimed into this direction. The length stays.
  FPVector3 DeviatedFiringDirection(Frame& frame, const Weapon& weapon, FPVector3 direction) const;
  // Draws whether it is a critical one.
  CustomHit MakeHit(Frame& frame, EntityRef shooter, EntityRef victim, FPVector3 point, HitSide side) const;

  virtual DamageType AnimationDamageType() const = 0;
  virtual simulation::ProjectileData GetProjectileData() const { return {}; }
  virtual FP PreparationTime() const { return 0; }  // of each shot, besides the pause before it
  virtual void OnInit(Weapon& weapon) const { weapon.data.currentClipAmmo = ClipAmmoMax; }
  // One tick: reloads, waits and fires. Says whether it fired.
  virtual bool Update(Frame& frame, Weapon& weapon, bool aimedOnTarget) const;
  virtual void ReloadStart(Frame& frame, Weapon& weapon, bool shadowReload) const;
  virtual void ReloadFinish(Frame& frame, Weapon& weapon) const;

  void Visit(Fields& fields);

 protected:
  virtual void Fire(Frame& frame, Weapon& weapon) const = 0;
  // A shot met something.
  virtual void OnHit(Frame& /*frame*/, const Weapon& /*weapon*/, const Hit& /*hit*/) const {}
  virtual bool TakesSpreadOfGameMode() const { return true; }

  bool ContinueReload(Frame& frame, Weapon& weapon) const;  // says whether one was running
  bool IsReadyToFire(Frame& frame, Weapon& weapon, bool aimedOnTarget) const;
  void Shoot(Frame& frame, Weapon& weapon) const;
  // When the muzzle is inside another collider, this has dealt the hit already.
  bool IsFirePointInsideCollider(Frame& frame, const Weapon& weapon, FPVector3 firePoint) const;
};

// Hits at once whatever comes first on the line of fire.
struct SmallArmsData : WeaponData {
  DamageType AnimationDamageType() const override { return DamageType::Bullet; }

 protected:
  void Fire(Frame& frame, Weapon& weapon) const override;
  void OnHit(Frame& frame, const Weapon& weapon, const Hit& hit) const override;
};

struct RifleData : SmallArmsData {};
struct MachinegunData : SmallArmsData {};

// Burns all that is before it. It has no clip, but grows too hot.
struct FlamethrowerData : SmallArmsData {
  FP FireRangeWidth = 1;
  FP FireTimeMin = 1.5_fp;  // for which it goes on without a target, and grows to its full length
  FP FireTimeMax = 3;
  AssetRef<VoidZoneData> voidZoneDataRef;  // around its target

  DamageType AnimationDamageType() const override { return DamageType::Fire; }
  bool Update(Frame& frame, Weapon& weapon, bool aimedOnTarget) const override;
  void ReloadStart(Frame& frame, Weapon& weapon, bool shadowReload) const override;
  void Visit(Fields& fields);

 protected:
  void Fire(Frame& frame, Weapon& weapon) const override;
  void ReloadFinish(Frame& frame, Weapon& weapon) const override;

 private:
  void SpawnFireAtTarget(Frame& frame, const Weapon& weapon) const;
};

// Describes weapons whose shots come down with a blast.
class IArtilleryData {
 public:
  virtual ~IArtilleryData() = default;
  virtual bool ShowAoe() const = 0;  // whether its reach is shown where it comes down
};

// The base of all weapons that launch a projectile.
struct ProjectileWeaponData : WeaponData, IArtilleryData {
  simulation::ProjectileData ProjectileData;
  AssetRef<EntityPrototype> Projectile;
  bool showAOE = false;

  DamageType AnimationDamageType() const override { return DamageType::Explosion; }
  simulation::ProjectileData GetProjectileData() const override { return ProjectileData; }
  bool ShowAoe() const override { return showAOE; }
  void Visit(Fields& fields);

 protected:
  struct Launch {
    FP speed;
    bool lowAngle = true;
    std::optional<bool> ignoreViewObstacles;  // absent: the prototype decides
  };
  virtual Launch GetLaunch(const Frame& frame, const Weapon& weapon, const Turret& turret, FP gravity) const = 0;
  virtual FPVector3 GetFirePoint(const Weapon& weapon, Turret& turret) const;
  virtual bool HasCriticalPower() const { return true; }  // or the prototype's

  void Fire(Frame& frame, Weapon& weapon) const override;
  void OnHit(Frame& frame, const Weapon& weapon, const Hit& hit) const override;
};

struct CannonData : ProjectileWeaponData {
  FP ProjectileMaxSpeed;
  void Visit(Fields& fields);

 protected:
  Launch GetLaunch(const Frame& frame, const Weapon& weapon, const Turret& turret, FP gravity) const override;
};

// With its barrel raised it fires as a mortar.
struct ArtilleryCannonData : CannonData {
 protected:
  Launch GetLaunch(const Frame& frame, const Weapon& weapon, const Turret& turret, FP gravity) const override;
};

// Begins without ammunition, and prepares each shot.
struct MortarData : ProjectileWeaponData {
  static constexpr std::int32_t DesiredMinAngle = 50;  // of the barrel, in degrees
  static constexpr FP MinVelocityRelativeDistance = 0.5_fp;

  FP PreparationTime() const override { return 1; }
  void OnInit(Weapon&) const override {}
  bool Update(Frame& frame, Weapon& weapon, bool aimedOnTarget) const override;

 protected:
  bool TakesSpreadOfGameMode() const override { return false; }
  Launch GetLaunch(const Frame& frame, const Weapon& weapon, const Turret& turret, FP gravity) const override;
};

struct RocketLauncherData : ProjectileWeaponData {
  FP ProjectileMaxSpeed;
  std::vector<FPVector3> firePointPositions;  // of its tubes; it begins with the last one
  void Visit(Fields& fields);

 protected:
  Launch GetLaunch(const Frame& frame, const Weapon& weapon, const Turret& turret, FP gravity) const override;
  FPVector3 GetFirePoint(const Weapon& weapon, Turret& turret) const override;
  bool HasCriticalPower() const override { return false; }
};

// Costs the squad that fires it.
struct DisbandWeaponData : WeaponData {
  DamageType AnimationDamageType() const override { return DamageType::Explosion; }

 protected:
  void Fire(Frame& frame, Weapon& weapon) const override;
};

struct BlockedWeaponsToDamagePropsData : Asset {
  std::vector<AssetRef<WeaponData>> blockedWeapons;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
