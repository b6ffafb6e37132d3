/*
 * Names each field of the self-explosion components and of the death and explosion assets to a
 * Fields visitor. The string is the key and the member is what it stands for, so a new field needs
 * its own line here.
 */
#include "simulation/combat/death.h"

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"

namespace game::simulation {

void SelfExplosive::Visit(Fields& fields) {
  fields("ExplosiveData", ExplosiveData);
  fields("explodeOnDeath", explodeOnDeath);
  fields("explodeOnDisband", explodeOnDisband);
}

void SelfExplosionDelay::Visit(Fields& fields) { fields("DelaySeconds", DelaySeconds); }

void DeathData::Visit(Fields& fields) {
  fields("DeathType", DeathType);
  fields("applyOnlyOnSquadDeath", applyOnlyOnSquadDeath);
  fields("playerTarget", playerTarget);
}

void ExplosiveDeathData::Visit(Fields& fields) {
  // The base fields come first; without this call the type, the squad flag and the target would be
  // left out.
  DeathData::Visit(fields);
  fields("radius", radius);
  fields("damage", damage);
  fields("armorPierce", armorPierce);
  fields("criticalChance", criticalChance);
}

void ExplosiveData::Visit(Fields& fields) {
  fields("radius", radius);
  fields("autoExplode", autoExplode);
  fields("waitForDelay", waitForDelay);
  fields("delay", delay);
  fields("viewRangeVoidZoneToSpawnBeforeDestruction", viewRangeVoidZoneToSpawnBeforeDestruction);
  fields("Explosion", Explosion);
}

}  // namespace game::simulation
