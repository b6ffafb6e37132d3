/*
 * Turns the arrival of a projectile into damage, buffs, zones and events, and computes the
 * velocity with which one has to start. OnProjectileHit tells a hit on the map from one on an
 * entity; both build an Impact, which goes through everything damageable and makes a hit entity
 * for each enemy it reaches. Damage isn't taken off here but travels in those hit entities, and a
 * zone that depends on a death is likewise left as an entity. A hit on a friend or an evaded one
 * ends early, and the projectile stays alive.
 */
#include "simulation/weapons/projectile_hit.h"

#include "platform/lockstep/frame.h"
#include "platform/lockstep/physics/physics_system.h"
#include "simulation/buffs/buff_data.h"
#include "simulation/buffs/buff_list.h"
#include "simulation/buffs/signals.h"
#include "simulation/combat/damageable.h"
#include "simulation/combat/events.h"
#include "simulation/combat/signals.h"
#include "simulation/combat/void_zone.h"
#include "simulation/movement/position_utils.h"
#include "simulation/scenario/trigger_events.h"
#include "simulation/skills/modifiers.h"
#include "simulation/squads/squad_evaluation.h"
#include "simulation/squads/squad_lookup.h"
#include "simulation/weapons/hits.h"
#include "simulation/weapons/projectile.h"

namespace game::simulation {
namespace {

// 215 to the fourth is 2136750625, just below 2^31 = 2147483648; with 216 it would be 2176782336.
constexpr FP kMaxSpeed = 215;  // of which the fourth power still fits

// Only units have a tag of their own. All else counts as terrain.
ColliderTag TagOf(const Frame& frame, EntityRef entity) {
  const auto* const squad = SquadOf(frame, entity);
  if (!squad) return ColliderTag::Terrain;
  const auto* const data = frame.Find(squad->assetConf);
  // A squad whose data can't be found counts as a vehicle.
  return data && IsInfantry(data->UnitType) ? ColliderTag::Human : ColliderTag::Vehicle;
}

bool ShouldSpawnForTag(const Frame& frame, VoidZoneSpawnTarget targets, ColliderTag tag) {
  // All is 0 and has no bit that could be tested, so it needs a comparison of its own.
  if (targets == VoidZoneSpawnTarget::All) return true;
  if (targets != VoidZoneSpawnTarget::Vehicle)
    frame.Log(Severity::Warning, "Now is only supported for Vehicle. Should be checked for others.");
  switch (tag) {
    case ColliderTag::Building: return HasAny(targets, VoidZoneSpawnTarget::Building);
    case ColliderTag::Human: return HasAny(targets, VoidZoneSpawnTarget::Infantry);
    case ColliderTag::Vehicle: return HasAny(targets, VoidZoneSpawnTarget::Vehicle);
    case ColliderTag::Terrain: break;
  }
  return false;
}

// One impact.
class Impact {
 public:
  // Keeps references to the frame and the projectile, so it must not outlive them. The player is
  // looked up once for all zones of this impact.
  Impact(Frame& frame, const Projectile& projectile, FPVector3 point)
      : _frame(frame), _projectile(projectile), _point(point), _player(OwnerOf(frame, projectile.unit)) {}

  // `hit` is empty for a hit on the map.
  void DoRadiusDamage(EntityRef hit) const {
    // The entities created on the way have neither a transform nor a Damageable, so they don't
    // join this loop. The entity that was hit gets the direct damage and not the one by distance
    // as well.
    for (auto [entity, transform, damageable] : _frame.Filter<Transform3D, Damageable>()) {
      if (IsInSameTeam(_frame, entity, _projectile.unit)) continue;
      if (entity == hit)
        HitDirectly(entity, transform);
      else if (_projectile.damageRadius > 0)
        HitFromAfar(entity, transform);
    }
  }

  void SpawnVoidZone() const {
    // The zone appears at once, strengthened by the shooter's total damage modifier.
    if (_projectile.data.onHitVoidZoneRef && !_projectile.data.spawnVoidZoneOnlyOnTargetDeath)
      _frame.Signal(&ISignalSpawnVoidZone::SpawnVoidZone, _player, _projectile.unit, _projectile.data.onHitVoidZoneRef,
                    _point, GetModifiers(_frame, _projectile.unit).totalDamage, 0);
  }

  // An order for a zone, which counts if the victim dies in this tick.
  void SpawnVoidZoneOnDeath(EntityRef victim, FPVector3 position) const {
    if (ShouldSpawnForTag(_frame, _projectile.data.voidZoneSpawnTargets, TagOf(_frame, victim)))
      _frame.Set(_frame.Create(),
                 VoidZoneOnDeathSpawn{.dataAssetRef = _projectile.data.onHitVoidZoneRef,
                                      .shooterRef = _projectile.unit,
                                      .victimRef = victim,
                                      .position = position,
                                      .damageModifier = GetModifiers(_frame, _projectile.unit).totalDamage,
                                      .playerRef = _player});
  }

 private:
  void HitDirectly(EntityRef entity, const Transform3D& transform) const {
    auto hit = MakeHit(entity, transform);
    hit.hitPoint = _point;
    hit.damageRadius = _projectile.damageRadius;
    hit.isCriticalHit = IsCriticalHit(_frame, entity, _projectile.criticalChance);
    // A critical hit replaces both damage and penetration with the projectile's critical values;
    // nothing is added up.
    hit.initialDamage = hit.isCriticalHit ? _projectile.criticalDamage : _projectile.damage;
    hit.penetration = hit.isCriticalHit ? _projectile.criticalArmorPierce : _projectile.damageArmorPierce;
    TryTriggerBuff(entity);
    CreateHitEntity(_frame, hit);
  }

  void HitFromAfar(EntityRef entity, const Transform3D& transform) const {
    const auto* const collider = _frame.Get<Collider3D>(entity);
    // The nearest point is sought in the victim's own space and brought back to the world. Without
    // a collider the victim's position stands in for it.
    const auto nearest =
        collider ? transform.ToWorld(ClosestPoint(_frame, *collider, transform.ToLocal(_point))) : transform.position;
    const auto distance = Distance(_point, nearest);
    if (distance > _projectile.damageRadius) return;
    auto hit = MakeHit(entity, transform);
    hit.hitPoint = transform.position;
    // Falls off evenly to the edge: with a damage of 100 and a radius of 4, a distance of 1 gives
    // 75 and a distance of 4 gives a hit with 0. The caller has made sure that the radius isn't 0.
    hit.initialDamage = _projectile.damage * (1 - distance / _projectile.damageRadius);
    hit.penetration = _projectile.damageArmorPierce;
    TryTriggerBuff(entity);
    SpawnVoidZoneOnDeath(entity, transform.position);
    CreateHitEntity(_frame, hit);
  }

  // Fills in what both kinds of hit share; damage, penetration and hit point are left to the
  // callers.
  CustomHit MakeHit(EntityRef entity, const Transform3D& transform) const {
    // Whatever comes down on low ground counts as coming from above.
    const bool isFront = Dot((_point - transform.position).Normalized(), transform.Forward()) > 0;
    const bool isTop = Dot(_point, transform.Up()) <= 0;
    return {.shooterRef = _projectile.unit,
            .victimRef = entity,
            .damageSourcePosition = _point,
            .damageType = DamageType::Explosion,
            .hitSide = isTop     ? HitSide::Top
                       : isFront ? HitSide::Front
                                 : HitSide::Back};
  }

  void TryTriggerBuff(EntityRef entity) const {
    const auto buff = _projectile.data.onHitBuffRef;
    // Without a buff there is no data and nothing happens. Each victim gets a check of its own.
    const auto* const data = _frame.Find(buff);
    if (data && data->IsBuffTriggered(_frame))
      _frame.Signal(&ISignalOnProjectileBuffTriggered::OnProjectileBuffTriggered, buff, entity);
  }

  Frame& _frame;
  const Projectile& _projectile;
  const FPVector3 _point;
  const PlayerRef _player;
};

void HitMap(Frame& frame, EntityRef entity, const Projectile& projectile, const Hit& hit) {
  frame.Raise<EventOnProjectileCollision>(hit.point, entity, projectile.weaponEntity, EntityRef(), ColliderTag::Terrain,
                                          hit.normal, projectile.damageRadius);
  const Impact impact(frame, projectile, hit.point);
  // No entity was hit, so all enemies are hurt by distance alone.
  impact.DoRadiusDamage({});
  impact.SpawnVoidZone();
  TrySendPropDamagedEvent(frame, hit, entity, entity);
  frame.Destroy(entity);
}

void HitEntity(Frame& frame, EntityRef entity, const Projectile& projectile, const Hit& hit) {
  // The shooter is compared by itself because without a team it wouldn't count as its own friend.
  if (hit.entity == projectile.unit || IsInSameTeam(frame, hit.entity, projectile.unit)) return;
  const auto* const data = GetDamageableData(frame, hit.entity);
  // A number is drawn only when a miss is possible. On a miss the projectile isn't destroyed and
  // flies on.
  if (data && projectile.mayMiss && data->evasion >= frame.Rng().Next()) {
    frame.Raise<EventOnProjectileMiss>(hit.entity);
    return;
  }
  const Impact impact(frame, projectile, hit.point);
  impact.DoRadiusDamage(hit.entity);
  frame.Raise<EventOnProjectileCollision>(hit.point, entity, projectile.weaponEntity, hit.entity,
                                          TagOf(frame, hit.entity), hit.normal, projectile.damageRadius);
  if (projectile.data.onHitVoidZoneRef && projectile.data.spawnVoidZoneOnlyOnTargetDeath && data)
    impact.SpawnVoidZoneOnDeath(hit.entity, hit.point);
  // Does nothing when the zone waits for a death, so a direct victim's order above and this zone
  // exclude each other.
  impact.SpawnVoidZone();
  frame.Destroy(entity);
}

}  // namespace

void OnProjectileHit(Frame& frame, EntityRef entity, const Projectile& projectile, const Hit& hit) {
  // Once the shooter is gone, a hit has no effect and the projectile isn't destroyed here.
  if (!frame.IsValid(projectile.unit)) return;
  if (hit.entity)
    HitEntity(frame, entity, projectile, hit);
  else
    HitMap(frame, entity, projectile, hit);
}

FP ProjectileData::GetDamageRadiusWithModifier(const Frame& frame, EntityRef shooter) const {
  // The modifiers change the base radius first, and the effect then scales the result.
  return GetModifiers(frame, shooter).damageRadius.GetModifiedBase(damageRadius) *
         GetEffectValue(frame, shooter, EffectType::AOERadiusIncrease, 1);
}

FPVector3 GetProjectileVelocity(FPVector3 start, FPVector3 target, FP speed, FP gravity, bool lowAngle) {
  // Has to come before the squares below, which would otherwise grow too large.
  speed = Min(speed, kMaxSpeed);
  const auto way = target - start;
  const FPVector3 ground{way.x, 0, way.z};
  const auto distance = ground.Length();
  const auto direction = ground.Normalized();
  const auto square = speed * speed;
  // Negative when the target is out of reach. With speed 10, gravity 10 and a target 8 away at the
  // same height it is 10000 - 6400 = 3600, so the root is 60; the low arc has a slope of 40 / 80,
  // about 27 degrees, the high one 160 / 80, about 63 degrees. At a distance of 12 it is 10000 -
  // 14400, and no arc exists.
  const auto discriminant = square * square - gravity * (gravity * (distance * distance) + 2 * way.y * square);
  // This has length 1 and lies flat on the ground, so a caller must not take it for a full
  // velocity.
  if (discriminant < 0) return direction;
  const auto root = Sqrt(discriminant);
  const auto angle = Atan2(lowAngle ? square - root : square + root, gravity * distance);
  return speed * (direction * Cos(angle) + FPVector3::Up() * Sin(angle));
}

}  // namespace game::simulation
