/*
 * Turns deaths, disbandings and the nearness of enemies into explosion hits and events. A death
 * goes to the DeathData asset of the dead one, whose virtual ProcessDeath raises an event and, for
 * explosive assets, also makes hits. Apart from that, a triggered unit gets its whole squad
 * disbanded, at once or after a countdown kept on the squad, which ends in a signal. The blast
 * then comes from the handlers for death and disbanding, if the flags of the component allow it.
 * Hits are only created here, as entities, and applied later.
 */
#include "simulation/combat/death_systems.h"

#include "platform/lockstep/frame.h"
#include "platform/lockstep/transform.h"
#include "simulation/combat/damageable.h"
#include "simulation/combat/death.h"
#include "simulation/combat/events.h"
#include "simulation/flow/teams.h"
#include "simulation/movement/forbidden_zone.h"
#include "simulation/skills/modifiers.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/squad_orders.h"
#include "simulation/squads/unit.h"
#include "simulation/weapons/damager.h"
#include "simulation/weapons/hits.h"
#include "simulation/weapons/weapon_data.h"

namespace game::simulation {
namespace {

// Runs the death asset of an entity that has both an asset and an owner. OnDead passes false and
// OnSquadDead true, so the flag of an asset decides on which of the two routes it answers, and it
// never answers on both.
void ProcessDeath(Frame& frame, EntityRef entity, bool ofSquad) {
  const auto* const damageable = GetDamageableData(frame, entity);
  const auto* const death = damageable ? frame.Find(damageable->deathDataRef) : nullptr;
  const auto* const owner = frame.Get<PlayerComponent>(entity);
  if (death && owner && death->applyOnlyOnSquadDeath == ofSquad) death->ProcessDeath(frame, owner->value, entity);
}

// Builds each hit from the unit's main weapon and then turns it into an explosion. If the
// explosive data, the weapon or its data, the transform or the owner is missing, nothing happens,
// not even the event.
void Explode(Frame& frame, EntityRef unit, const SelfExplosive& explosive) {
  const auto* const data = frame.Find(explosive.ExplosiveData);
  const auto* const damager = frame.Get<Damager>(unit);
  const auto* const weapon = damager ? frame.Get<Weapon>(damager->mainWeaponEntity) : nullptr;
  const auto* const weaponData = weapon ? frame.Find(weapon->assetConfId) : nullptr;
  const auto* const transform = frame.Get<Transform3D>(unit);
  const auto* const owner = frame.Get<PlayerComponent>(unit);
  if (!data || !weaponData || !transform || !owner) return;
  const auto center = transform->position;
  const auto radius = data->GetDamageRadius(frame, unit);
  for (const auto [victim, damageable, place, player] : frame.Filter<Damageable, Transform3D, PlayerComponent>()) {
    if (victim == unit || ArePlayersInSameTeam(frame, player.value, owner->value)) continue;
    if (Distance(place.position, center) > radius) continue;
    auto hit = weaponData->MakeHit(frame, unit, victim, center, FindHitSide(center, place));
    hit.damageType = DamageType::Explosion;
    hit.hitPoint = {};
    hit.player = owner->value;  // The unit is gone when the hits are applied.
    CreateHitEntity(frame, hit);
  }
  // Raised once for the blast, even if nobody was near enough to be hit.
  frame.Raise<EventSelfExploded>(unit, explosive.ExplosiveData, center);
}

// Neutral units don't count.
bool IsEnemyNear(const Frame& frame, EntityRef unit, FPVector3 position, std::uint8_t team, FP radius) {
  // Compares squares, which spares a root: with radius 5, an enemy at distance 4 gives 16 <= 25
  // and counts. One exactly on the edge counts too.
  for (const auto [other, component, damageable, transform, itsTeam] :
       frame.Filter<Unit, Damageable, Transform3D, TeamComponent>())
    if (other != unit && itsTeam.index != 0 && itsTeam.index != team &&
        SquaredDistance(transform.position, position) <= radius * radius)
      return true;
  return false;
}

// Zones of team 0 count as foreign too. The border itself is still outside.
bool IsInForbiddenZone(const Frame& frame, FPVector3 position, std::uint8_t team) {
  for (const auto [entity, zone, transform, itsTeam] : frame.Filter<ForbiddenZone, Transform3D, TeamComponent>())
    if (itsTeam.index != team && SquaredDistance(transform.position, position) < zone.radius * zone.radius) return true;
  return false;
}

}  // namespace

void DeathData::ProcessDeath(Frame& frame, PlayerRef /*player*/, EntityRef dying) const {
  frame.Raise<EventOnDeathProcessed>(dying, DeathType, AssetRef<DeathData>{Id()});
}

void ExplosiveDeathData::ProcessDeath(Frame& frame, PlayerRef player, EntityRef dying) const {
  // Comes before the test of the transform, so the event goes out even if there is no place for an
  // explosion.
  DeathData::ProcessDeath(frame, player, dying);
  const auto* const transform = frame.Get<Transform3D>(dying);
  if (!transform) return;
  const auto center = transform->position;
  // Scales the damage for all victims alike: damage 50 with a modifier of 1.2 makes hits of 60.
  // The radius stays as configured.
  const auto modifier = GetModifiers(frame, dying).totalDamage;
  // Allies are left out here: when the hits are applied, the dead one is gone, and with him the test of the teams.
  for (const auto [victim, damageable, place, owner] : frame.Filter<Damageable, Transform3D, PlayerComponent>()) {
    if (!IsProperPlayer(playerTarget, frame, player, owner.value) ||
        SquaredDistance(place.position, center) > radius * radius)
      continue;
    // Decided for each victim, so one blast can be critical for some and not for others.
    const bool isCritical = IsCriticalHit(frame, victim, criticalChance);
    CreateHitEntity(frame, {.shooterRef = dying,
                            .victimRef = victim,
                            .initialDamage = damage * modifier,
                            .penetration = armorPierce,
                            .damageSourcePosition = center,
                            .damageType = DamageType::Explosion,
                            .hitSide = FindHitSide(center, place),
                            .isCriticalHit = isCritical,
                            .player = player});
  }
}

FP ExplosiveData::GetDamageRadius(const Frame& frame, EntityRef unit) const {
  return GetModifiers(frame, unit).damageRadius.GetModifiedBase(radius);
}

void DeathSystem::OnDead(Frame& frame, EntityRef entity) { ProcessDeath(frame, entity, false); }

void DeathSystem::OnSquadDead(Frame& frame, EntityRef squad, EntityRef /*killer*/) {
  const auto* const component = frame.IsValid(squad) ? frame.Get<Squad>(squad) : nullptr;
  if (!component) return;
  const auto units = frame.Resolve(component->units);
  // The first unit stands for the squad: its asset is used, and an explosion has its centre there.
  // A squad without units does nothing.
  if (units.Count() > 0) ProcessDeath(frame, units[0], true);
}

void SelfExplosiveDelaySystem::Update(Frame& frame) {
  for (auto [entity, delay] : frame.Filter<SelfExplosionDelay>()) {
    delay.DelaySeconds -= frame.DeltaTime();
    // A delay of zero or less passes in the first update.
    if (delay.DelaySeconds > 0) continue;
    frame.Signal(&ISignalSelfExplosionDelayPassed::SelfExplosionDelayPassed, entity);
    frame.Remove<SelfExplosionDelay>(entity);
  }
}

void SelfExplosiveSystem::Update(Frame& frame) {
  // Predicted frames can be rolled back and run again, so squads are disbanded and countdowns
  // started in verified frames only.
  if (frame.IsPredicted()) return;
  for (auto [entity, explosive, unit, transform, team] :
       frame.Filter<SelfExplosive, Unit, Transform3D, TeamComponent>()) {
    const auto* const data = frame.Find(explosive.ExplosiveData);
    // A squad that is already counting down is left alone; otherwise its units would set the delay
    // anew while enemies stay near, and it would never pass.
    if (!data || !frame.IsValid(unit.squad) || frame.Has<SelfExplosionDelay>(unit.squad)) continue;
    // The trigger uses the plain radius, while the blast uses the one with the unit's modifiers.
    // Without autoExplode, only a foreign forbidden zone sets the unit off.
    const bool isTriggered = data->autoExplode
                                 ? IsEnemyNear(frame, entity, transform.position, team.index, data->radius)
                                 : IsInForbiddenZone(frame, transform.position, team.index);
    if (!isTriggered) continue;
    // Forbidden zones disband the squad at once, whatever waitForDelay says.
    if (data->autoExplode && data->waitForDelay)
      frame.Set(unit.squad, SelfExplosionDelay{data->delay});
    else
      Disband(frame, unit.squad);
  }
}

void SelfExplosiveSystem::OnUnitDeath(Frame& frame, EntityRef unitRef) {
  const auto* const explosive = frame.Get<SelfExplosive>(unitRef);
  if (!explosive || !explosive->explodeOnDeath) return;
  Explode(frame, unitRef, *explosive);
  frame.Remove<SelfExplosive>(unitRef);  // Its squad can still be disbanded before the dead one is gone.
}

// Finds no component on a unit that has already exploded in OnUnitDeath, so no unit explodes
// twice.
void SelfExplosiveSystem::OnUnitDisband(Frame& frame, EntityRef unitRef) {
  const auto* const explosive = frame.Get<SelfExplosive>(unitRef);
  if (explosive && explosive->explodeOnDisband) Explode(frame, unitRef, *explosive);
}

void SelfExplosiveSystem::SelfExplosionDelayPassed(Frame& frame, EntityRef selfExplosiveSquadRef) {
  // The countdown itself doesn't ask whether its frame is verified, so the test is made here. The
  // squad may also have gone in the meantime.
  if (frame.IsVerified() && frame.IsValid(selfExplosiveSquadRef)) Disband(frame, selfExplosiveSquadRef);
}

}  // namespace game::simulation
