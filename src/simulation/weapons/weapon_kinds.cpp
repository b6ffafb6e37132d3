// Shots of each kind of weapon.
#include "platform/lockstep/frame.h"
#include "platform/lockstep/physics/physics_system.h"
#include "simulation/combat/damageable.h"
#include "simulation/combat/events.h"
#include "simulation/combat/signals.h"
#include "simulation/flow/players.h"
#include "simulation/scenario/trigger_events.h"
#include "simulation/skills/modifiers.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/squad_orders.h"
#include "simulation/squads/unit.h"
#include "simulation/weapons/hits.h"
#include "simulation/weapons/turret.h"
#include "simulation/weapons/weapon_data.h"

namespace game::simulation {
namespace {

// Raising the barrel makes its rotation more negative, so -50 counts as raised and -45 itself
// doesn't yet.
constexpr FP kRaisedBarrel = -45;

// The speed at which a projectile lands at a distance, when it starts at an angle of whole degrees.
FP DesiredVelocity(FP gravity, FP distance, std::int32_t angle) {
  // On level ground the distance is the squared speed times the sine of the doubled angle, divided
  // by gravity; this is solved for the speed. The raw number is two degrees in radians, about
  // 0.0349. Gravity 10, distance 90 and angle 45 give a speed of about 30. The angle must lie
  // between 0 and 90, where the sine is above 0.
  return Sqrt(gravity * distance / Sin(FP::FromRaw(std::int64_t{2286} * angle)));
}

}  // namespace

// Small arms

void SmallArmsData::Fire(Frame& frame, Weapon& weapon) const {
  const auto* const turret = frame.Get<Turret>(weapon.entity);
  if (!turret) return;
  const auto from = turret->FirePointWorldPosition();
  if (IsFirePointInsideCollider(frame, weapon, from)) return;
  const auto direction = DeviatedFiringDirection(frame, weapon, weapon.aimPoint - from).Normalized();
  auto& hits = ScratchHits();
  // The aim point gives the direction only. The line goes on to the full range, so a shot that
  // misses its target can meet what stands behind it.
  PhysicsSystem::Of(frame).World().LineCastAll(from, from + direction * GetFireRange(frame, weapon.owner), kShotFilter,
                                               hits);
  const Hit* nearest = nullptr;
  for (const auto& hit : hits) {
    // Hits without an entity, such as terrain, must stay in, as they stop the shot; entities that
    // are gone are passed over.
    if (hit.entity && !frame.IsValid(hit.entity)) continue;
    if (IsInSameTeam(frame, hit.entity, weapon.owner) || !CanHit(frame, hit)) continue;
    if (!nearest || hit.distance <= nearest->distance) nearest = &hit;
  }
  // Counted after the direction was drawn, so the first shot at a target has the full spread. A
  // miss counts too.
  weapon.OnShot();
  if (!nearest) return;
  OnHit(frame, weapon, Hit(*nearest));
  frame.Raise<EventOnWeaponFire>(weapon.entity, from);
}

void SmallArmsData::OnHit(Frame& frame, const Weapon& weapon, const Hit& hit) const {
  auto tag = ColliderTag::Terrain;
  if (hit.entity) {
    if (const auto* const data = GetDamageableData(frame, hit.entity)) tag = data->colliderTag;
    auto record = MakeHit(frame, weapon.owner, hit.entity, hit.point, FindHitSide(frame, hit.entity, hit.point));
    if (tag == ColliderTag::Human) record.isOneShotHit = IsChanceTaken(frame, OneShotChance);
    CreateHitEntity(frame, record);
  } else {
    TrySendPropDamagedEvent(frame, hit, weapon.owner, weapon.entity);
  }
  frame.Raise<EventOnSmallArmsHit>(weapon.entity, hit.point, hit.entity, tag);
}

// Flamethrowers

bool FlamethrowerData::Update(Frame& frame, Weapon& weapon, bool aimedOnTarget) const {
  auto& data = weapon.data;
  // fireTime is the heat here. This check comes before the reload goes on, so ReloadStart has to
  // zero it, or the reload would begin anew in each tick.
  if (data.fireTime >= FireTimeMax) {
    ReloadStart(frame, weapon, false);
    return false;
  }
  if (ContinueReload(frame, weapon)) return false;
  if (data.nextShootDelay > 0) data.nextShootDelay -= frame.DeltaTime();
  if (aimedOnTarget && data.afterAimDelay > 0) {
    data.afterAimDelay -= frame.DeltaTime();
    return false;
  }
  // Without a target nothing begins, but a burst under way lasts at least FireTimeMin: with 1.5,
  // one that loses its target at 0.6 burns on until 1.5. Stopping sets the heat to 0 at once,
  // without a reload.
  if (!aimedOnTarget && (data.fireTime <= 0 || data.fireTime >= FireTimeMin)) {
    data.fireTime = data.nextShootDelay = 0;
    return false;
  }
  data.fireTime += frame.DeltaTime();
  if (data.nextShootDelay > 0) return false;
  data.nextShootDelay = GetNextShootDelay(frame, weapon.owner);
  Fire(frame, weapon);
  return true;
}

void FlamethrowerData::ReloadStart(Frame& frame, Weapon& weapon, bool shadowReload) const {
  weapon.data.fireTime = 0;
  weapon.data.shadowReloading = shadowReload;
  weapon.data.currentReloadTime = GetReloadTimeModified(frame, weapon.owner);
  SpawnFireAtTarget(frame, weapon);
}

void FlamethrowerData::ReloadFinish(Frame&, Weapon& weapon) const {
  weapon.data.fireTime = weapon.data.nextShootDelay = 0;
  weapon.data.shadowReloading = false;
}

void FlamethrowerData::Fire(Frame& frame, Weapon& weapon) const {
  const auto* const turret = frame.Get<Turret>(weapon.entity);
  const auto* const shooter = frame.Get<Transform3D>(weapon.owner);
  if (!turret || !shooter) return;
  const auto from = turret->FirePointWorldPosition();
  // A burst outlasts its target: then it goes where the nozzle points.
  const auto aim =
      weapon.aimPoint == FPVector3() ? turret->WorldRotation() * FPVector3::Forward() : weapon.aimPoint - from;
  const auto direction = DeviatedFiringDirection(frame, weapon, aim).Normalized();
  // The flame grows with the burst: with a range of 20 and a FireTimeMin of 1.5, it is 10 long
  // after 0.75 seconds. FireTimeMin divides here, so it must not be 0.
  const auto length = Lerp(0, GetFireRange(frame, weapon.owner), weapon.data.fireTime / FireTimeMin);
  auto& hits = ScratchHits();
  // Half sizes, so the box is as long as the flame. Its middle lies half that length ahead, which
  // makes it begin at the nozzle.
  PhysicsSystem::Of(frame).World().Overlap(Shape3D::Box({FireRangeWidth / 2, 0.5_fp, length / 2}),
                                           from + direction * (length / 2), turret->WorldRotation(), kShotFilter, hits);
  for (const auto& hit : hits) {
    const auto* const victim = frame.Get<Transform3D>(hit.entity);
    // Unlike a bullet, the flame doesn't stop at the nearest victim; each valid enemy in the box
    // that can be hit takes a hit, with its own critical draw.
    if (!victim || !frame.IsValid(hit.entity) || IsInSameTeam(frame, hit.entity, weapon.owner) || !CanHit(frame, hit))
      continue;
    auto record = MakeHit(frame, weapon.owner, hit.entity, hit.point, FindHitSide(shooter->position, *victim));
    // MakeHit names the point of the hit as the source, but the flame comes from the shooter; the
    // side of the hit is judged from there too.
    record.damageSourcePosition = shooter->position;
    CreateHitEntity(frame, record);
  }
  weapon.OnShot();
  frame.Raise<EventOnWeaponFire>(weapon.entity, from);
  SpawnFireAtTarget(frame, weapon);
}

void FlamethrowerData::SpawnFireAtTarget(Frame& frame, const Weapon& weapon) const {
  const auto* const target = frame.Get<Transform3D>(weapon.target);
  const auto* const owner = frame.Get<PlayerComponent>(weapon.owner);
  // Runs with every pulse of the flame and once more when a reload starts. Once the target is
  // gone, a burst that outlasts it leaves no fire.
  if (target && owner)
    frame.Signal(&ISignalSpawnVoidZone::SpawnVoidZone, owner->value, weapon.owner, voidZoneDataRef, target->position,
                 GetModifiers(frame, weapon.owner).totalDamage, 0);
}

// What launches projectiles

void ProjectileWeaponData::Fire(Frame& frame, Weapon& weapon) const {
  // Not const, as GetFirePoint may move the fire point to another tube.
  auto* const turret = frame.Get<Turret>(weapon.entity);
  if (!turret) return;
  const auto from = GetFirePoint(weapon, *turret);
  if (IsFirePointInsideCollider(frame, weapon, from)) return;
  // World gravity points down with a negative y; the sign is turned so that falling is positive. A
  // y of -10 with a modifier of 2 gives 20.
  const auto gravity = -(PhysicsSystem::Of(frame).Settings().gravity.y * ProjectileData.gravityModifier);
  const auto launch = GetLaunch(frame, weapon, *turret, gravity);
  // What doesn't fall flies level. That leads to units, but not to a place on the ground.
  const auto way = gravity == 0 && !weapon.target
                       ? (weapon.aimPoint - from).Normalized() * launch.speed
                       : GetProjectileVelocity(from, weapon.aimPoint, launch.speed, gravity, launch.lowAngle);
  // Turned after the path is worked out. Turning keeps the length, so the launch speed stays.
  const auto velocity = DeviatedFiringDirection(frame, weapon, way);

  if (const auto entity = frame.Create(Projectile)) {
    frame.Set(entity, Transform3D{from, FPQuaternion::LookRotation(velocity)});
    auto& projectile = *frame.GetOrAdd<simulation::Projectile>(entity);
    projectile.unit = weapon.owner;
    projectile.weaponEntity = weapon.entity;
    projectile.data = ProjectileData;
    projectile.kinematicBody.Velocity = projectile.startVelocity = velocity;
    projectile.damageRadius = ProjectileData.GetDamageRadiusWithModifier(frame, weapon.owner);
    // Chance and power are those the owner has at launch; the projectile carries them along.
    projectile.criticalChance = GetCriticalChance(frame, weapon.owner);
    const auto [damage, penetration] = GetDamageAndArmorPenetration(frame, weapon.owner);
    projectile.damage = damage;
    projectile.damageArmorPierce = penetration;
    if (HasCriticalPower()) {
      const auto critical = GetCriticalDamageAndArmorPenetration(frame, weapon.owner);
      projectile.criticalDamage = critical.damage;
      projectile.criticalArmorPierce = critical.penetration;
    }
    projectile.mayMiss = mayMiss;
    if (launch.ignoreViewObstacles) projectile.ignoreViewObstacles = *launch.ignoreViewObstacles;
  }
  weapon.OnShot();
  frame.Raise<EventOnWeaponFire>(weapon.entity, from);
}

// Fire gets here through IsFirePointInsideCollider: at point-blank range the victim takes a direct
// hit and no projectile is created.
void ProjectileWeaponData::OnHit(Frame& frame, const Weapon& weapon, const Hit& hit) const {
  if (hit.entity)
    CreateHitEntity(frame,
                    MakeHit(frame, weapon.owner, hit.entity, hit.point, FindHitSide(frame, hit.entity, hit.point)));
  else
    TrySendPropDamagedEvent(frame, hit, weapon.owner, weapon.entity);
}

FPVector3 ProjectileWeaponData::GetFirePoint(const Weapon&, Turret& turret) const {
  return turret.FirePointWorldPosition();
}

ProjectileWeaponData::Launch CannonData::GetLaunch(const Frame&, const Weapon&, const Turret&, FP) const {
  return {.speed = ProjectileMaxSpeed};
}

ProjectileWeaponData::Launch ArtilleryCannonData::GetLaunch(const Frame& frame, const Weapon& weapon,
                                                            const Turret& turret, FP gravity) const {
  const bool isRaised = turret.barrelRotation < kRaisedBarrel;
  // The raised speed is what reaches the full range at 45 degrees; how steep the shot then goes
  // depends on the aim point.
  return {.speed = isRaised ? DesiredVelocity(gravity, GetFireRange(frame, weapon.owner), 45) : ProjectileMaxSpeed,
          .lowAngle = !isRaised,
          .ignoreViewObstacles = ProjectileData.ignoreViewObstacles};
}

ProjectileWeaponData::Launch RocketLauncherData::GetLaunch(const Frame&, const Weapon& weapon, const Turret& turret,
                                                           FP) const {
  return {.speed = ProjectileMaxSpeed,
          .lowAngle = turret.barrelRotation >= kRaisedBarrel,
          .ignoreViewObstacles = ProjectileData.ignoreViewObstacles && weapon.highAngleMode};
}

FPVector3 RocketLauncherData::GetFirePoint(const Weapon& weapon, Turret& turret) const {
  // The round is already taken from the clip: with 4 tubes and a clip of 4, the first shot leaves
  // 3 and uses the last tube. The remainder lets a clip of 8 go round the tubes twice.
  if (!firePointPositions.empty())
    turret.firePointLocalPosition =
        firePointPositions[static_cast<std::size_t>(weapon.data.currentClipAmmo) % firePointPositions.size()];
  return turret.FirePointWorldPosition();
}

// Mortars

bool MortarData::Update(Frame& frame, Weapon& weapon, bool aimedOnTarget) const {
  if (!IsReadyToFire(frame, weapon, aimedOnTarget)) return false;
  auto& data = weapon.data;
  // With a tick of 0.5 and 1 second to prepare, the first tick raises the event and leaves 0.5,
  // the second leaves 0 and marks it as prepared, and the third fires. Ticks in which the weapon
  // isn't ready leave the preparation where it stands.
  if (data.firePrepareTime <= 0 && data.isPreparedToFire) {
    data.isPreparedToFire = false;
    Shoot(frame, weapon);
    return true;
  }
  if (data.firePrepareTime <= 0) {
    data.firePrepareTime = PreparationTime();
    frame.Raise<EventOnWeaponFirePrepare>(weapon.entity);
  }
  data.firePrepareTime -= frame.DeltaTime();
  data.isPreparedToFire = data.firePrepareTime <= 0;
  data.fireTime = 0;
  return false;
}

ProjectileWeaponData::Launch MortarData::GetLaunch(const Frame& frame, const Weapon& weapon, const Turret&,
                                                   FP gravity) const {
  // At this speed the full range takes 50 degrees. Nearer points need a steeper high arc, so on
  // level ground the barrel needn't go below that.
  return {.speed = DesiredVelocity(gravity, GetFireRange(frame, weapon.owner), DesiredMinAngle),
          .lowAngle = false,
          .ignoreViewObstacles = ProjectileData.ignoreViewObstacles};
}

void DisbandWeaponData::Fire(Frame& frame, Weapon& weapon) const {
  const auto* const unit = frame.Get<Unit>(weapon.owner);
  // A squad that is gone already isn't disbanded again.
  if (unit && frame.Has<Squad>(unit->squad)) Disband(frame, unit->squad);
}

}  // namespace game::simulation
