/*
 * Passes the members of the void zone records to a Fields, each under its own name and in the
 * order of their declaration. Two of the records are orders that wait to become a VoidZone. The
 * keepers nest: victims first, then the hits of each victim by zone.
 */
#include "simulation/combat/void_zone.h"

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"

namespace game::simulation {

void VoidZone::Visit(Fields& fields) {
  fields("assetConf", assetConf);
  fields("shooterRef", shooterRef);
  fields("activationTime", activationTime);
  fields("lifetime", lifetime);
  fields("damage", damage);
  fields("currentPeriodTime", currentPeriodTime);
}

void VoidZoneDelaySpawn::Visit(Fields& fields) {
  fields("assetConf", assetConf);
  fields("shooterRef", shooterRef);
  fields("position", position);
  fields("damageModifier", damageModifier);
  fields("delay", delay);
  fields("lifetime", lifetime);
}

void VoidZoneOnDeathSpawn::Visit(Fields& fields) {
  fields("dataAssetRef", dataAssetRef);
  fields("shooterRef", shooterRef);
  fields("victimRef", victimRef);
  fields("position", position);
  fields("damageModifier", damageModifier);
  fields("lifetime", lifetime);
  // The last one passed; the member reserved that follows it in the record is left out.
  fields("playerRef", playerRef);
}

void VoidZoneHit::Visit(Fields& fields) {
  fields("zoneRef", zoneRef);
  fields("shooterRef", shooterRef);
  fields("damage", damage);
}

void VoidZoneHitsKeeper::Visit(Fields& fields) { fields("hitsDict", hitsDict); }

// Only the reference to the outer dictionary goes through here, not the keepers in it.
void VoidZoneVictimKeeper::Visit(Fields& fields) { fields("victimsDict", victimsDict); }

void VoidZoneData::Visit(Fields& fields) {
  fields("voidZonePrototype", voidZonePrototype);
  fields("radius", radius);
  fields("lifetime", lifetime);
  fields("spawnDelay", spawnDelay);
  fields("voidZoneDelaySpawnPrototype", voidZoneDelaySpawnPrototype);
  fields("playerTarget", playerTarget);
  fields("ignoreNearbyZoneCheckOnSpawn", ignoreNearbyZoneCheckOnSpawn);
  fields("castFear", castFear);
}

void DamagingVoidZoneData::Visit(Fields& fields) {
  // Without this call the radius, the lifetime and the other inherited members wouldn't be
  // visited.
  VoidZoneData::Visit(fields);
  fields("damage", damage);
  fields("period", period);
  fields("armorPierce", armorPierce);
  fields("criticalChance", criticalChance);
  fields("effectType", effectType);
}

}  // namespace game::simulation
