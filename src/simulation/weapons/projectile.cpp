/*
 * Hands the fields of a projectile and of its configuration to a visitor, each under its name; the
 * reserved field of the configuration is left out.
 */
#include "simulation/weapons/projectile.h"

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"

namespace game::simulation {

void ProjectileData::Visit(Fields& fields) {
  fields("damageRadius", damageRadius);
  fields("gravityModifier", gravityModifier);
  fields("onHitBuffRef", onHitBuffRef);
  fields("onHitVoidZoneRef", onHitVoidZoneRef);
  fields("ignoreViewObstacles", ignoreViewObstacles);
  fields("spawnVoidZoneOnlyOnTargetDeath", spawnVoidZoneOnlyOnTargetDeath);
  fields("voidZoneSpawnTargets", voidZoneSpawnTargets);
}

void Projectile::Visit(Fields& fields) {
  fields("unit", unit);
  fields("weaponEntity", weaponEntity);
  // The configuration is a value inside the projectile, so it is visited as a nested part.
  fields("data", data);
  fields("kinematicBody", kinematicBody);
  fields("startVelocity", startVelocity);
  fields("damageRadius", damageRadius);
  fields("damage", damage);
  fields("damageArmorPierce", damageArmorPierce);
  fields("criticalChance", criticalChance);
  fields("criticalDamage", criticalDamage);
  fields("criticalArmorPierce", criticalArmorPierce);
  // Both indices belong to the visited state because one system writes them and another reads them
  // later.
  fields("lineCastQueryIndex", lineCastQueryIndex);
  fields("shapeCastQueryIndex", shapeCastQueryIndex);
  fields("mayMiss", mayMiss);
  fields("ignoreViewObstacles", ignoreViewObstacles);
}

}  // namespace game::simulation
