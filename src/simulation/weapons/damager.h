// Entities that shoot, and their search for targets.
#pragma once

#include <span>

#include "simulation/model/engine.h"
#include "simulation/model/flags.h"
#include "simulation/weapons/turret.h"

namespace game::simulation {

struct TargetPriorityData;

enum class DamagerClearTargetOptions : std::int32_t {
  Damager = 1,
  MainWeapon = 2,
  SubWeapon = 4,
  Weapons = 6,
  All = 7
};
constexpr bool IsFlags(DamagerClearTargetOptions) { return true; }

// Shoots either at an entity or at a place.
struct Damager {
  AssetRef<TargetPriorityData> assetAttackPriority;
  ListRef<TurretSpawn> weaponSpawns;
  ListRef<EntityRef> weapons;  // in the same order
  EntityRef mainWeaponEntity;
  FP agroRange;
  EntityRef target;
  EntityRef targetSquad;
  FPVector3 targetPosition;  // zero when it doesn't shoot at a place
  Bool32 targetInLineOfSight;
  Bool32 targetParamsNeedUpdate;  // the line of sight isn't known yet
  Bool32 enabled;
  Bool32 automatic;  // finds its targets by itself
  Bool32 automaticSubweapons;
  Bool32 ignoreLineOfSightOnFire;
  Bool32 lineOfSightCheckFromSelf;  // and not from the target
  std::int32_t reserved = 0;

  FP GetFireRange(const Frame& frame) const;  // of the main weapon
  void CalculateAgroRangeFromWeapon(const Frame& frame) { agroRange = GetFireRange(frame); }
  bool IsTargetInSight(const Frame& frame) const;  // or can be shot at all the same

  void SetTarget(Frame& frame, EntityRef newTarget);  // its weapons stop shooting at a place
  void SetTarget(FPVector3 areaPoint);
  void ClearTarget(Frame& frame, DamagerClearTargetOptions options);
  void UpdateWeaponsTarget(Frame& frame, bool mainWeaponOnly) const;  // the weapons take over its target

  // The new weapons come with ReInitializeWeapons.
  void ReplaceWeaponSpawns(Frame& frame, std::span<const TurretSpawn> spawns);
  void ReInitializeWeapons(Frame& frame, EntityRef self);
  void DestroyWeapons(Frame& frame) const;

  void Visit(Fields& fields);
};

// On an entity that needs a target, until the result is taken.
struct DamagerTargetSearchRequest {
  EntityRef unitRef;       // on whose behalf
  EntityRef transformRef;  // from where
  EntityRef resultTargetRef;
  FP range;  // targets within it come first
  FP rangeMax;
  FP rangeMaxAdd;
  FP leftTraverseAngleRange;  // degrees, when the rotation is limited
  FP rightTraverseAngleRange;
  Bool32 isRotationLimited;
  Bool32 ignoreLineOfSight;
  Bool32 lineOfSightCheckedFromSelf;
  Bool32 lazyUpdate;  // it has been searched for once, and isn't in every tick any more

  static DamagerTargetSearchRequest Default(EntityRef unit, EntityRef transform, const Damager& damager, FP range);
  void Visit(Fields& fields);
};

struct TargetPriorityData : Asset {
  enum class TargetType : std::int32_t { Infantry, LightVehicle, MediumVehicle, HeavyVehicle, Pillbox, Building };
  struct PriorityData {
    TargetPriorityData::TargetType TargetType{};
    std::int32_t Priority = 0;  // the greatest first
    void Visit(Fields& fields);
  };
  std::vector<PriorityData> Priorities;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
