// Shells, bombs and rockets on their way.
#pragma once

#include "simulation/model/engine.h"
#include "simulation/model/flags.h"
#include "simulation/model/markers.h"

namespace game::simulation {

struct ProjectileBuffData;
struct VoidZoneData;

// Whose death leaves a zone; all, when none is named.
enum class VoidZoneSpawnTarget : std::int32_t { All = 0, Infantry = 1, Vehicle = 2, Building = 4 };
constexpr bool IsFlags(VoidZoneSpawnTarget) { return true; }

// Configuration, which each projectile takes along.
struct ProjectileData {
  FP damageRadius;  // 0 when it only hurts what it hits
  FP gravityModifier;
  AssetRef<ProjectileBuffData> onHitBuffRef;
  AssetRef<VoidZoneData> onHitVoidZoneRef;
  Bool32 ignoreViewObstacles;
  Bool32 spawnVoidZoneOnlyOnTargetDeath;
  VoidZoneSpawnTarget voidZoneSpawnTargets = VoidZoneSpawnTarget::All;
  std::int32_t reserved = 0;

  FP GetBaseDamageRadius() const { return damageRadius; }
  FP GetDamageRadiusWithModifier(const Frame& frame, EntityRef shooter) const;
  void Visit(Fields& fields);
};

struct Projectile {
  EntityRef unit;  // who fired it
  EntityRef weaponEntity;
  ProjectileData data;
  KinematicBody kinematicBody;
  FPVector3 startVelocity;
  FP damageRadius;
  FP damage;
  FP damageArmorPierce;
  FP criticalChance;
  FP criticalDamage;
  FP criticalArmorPierce;
  std::int32_t lineCastQueryIndex = 0;   // 1 + the number of this tick's query; 0 for none
  std::int32_t shapeCastQueryIndex = 0;  // likewise
  Bool32 mayMiss;
  Bool32 ignoreViewObstacles;
  void Visit(Fields& fields);
};

// The velocity at which something flies from the start to the target; gravity counts downwards. Of the two arcs that
// lead there the low or the high one. Out of reach, it is a direction only. Nothing flies faster than 215.
FPVector3 GetProjectileVelocity(FPVector3 start, FPVector3 target, FP speed, FP gravity, bool lowAngle);

}  // namespace game::simulation
