/*
 * Moves projectiles and finds what they hit, in two systems that work together within a tick.
 * ProjectileHitSystem queues a line cast along the step that each projectile is about to take and
 * notes the query's number in the projectile. ProjectileSystem then reads the answers, passes a
 * hit on to OnProjectileHit and takes the step. The queries must be answered in between, and the
 * velocity must not change there, or the line checked would differ from the path flown.
 */
#include "simulation/weapons/projectile_systems.h"

#include <exception>

#include "platform/lockstep/frame.h"
#include "platform/lockstep/physics/physics_system.h"
#include "platform/lockstep/transform.h"
#include "simulation/combat/events.h"
#include "simulation/covers/cover.h"
#include "simulation/model/map.h"
#include "simulation/model/runtime_config.h"
#include "simulation/scenario/trigger_events.h"
#include "simulation/squads/unit.h"
#include "simulation/weapons/hits.h"
#include "simulation/weapons/projectile.h"
#include "simulation/weapons/projectile_hit.h"
#include "simulation/weapons/weapon.h"

namespace game::simulation {
namespace {

constexpr FP kEndOfWorld = 1000;

FPVector3 VelocityAfterTick(const Frame& frame, const Projectile& projectile) {
  const auto gravity = PhysicsSystem::Of(frame).Settings().gravity * projectile.data.gravityModifier;
  return projectile.kinematicBody.Velocity + gravity * frame.DeltaTime();
}

void DestroyProjectile(Frame& frame, EntityRef entity) {
  frame.Raise<EventOnProjectileDestroyed>(entity);
  frame.Destroy(entity);
}

// Tested for each axis by itself, so the world is a cube; exactly 1000 is still inside.
bool IsOutOfWorld(FPVector3 position) {
  return Abs(position.z) > kEndOfWorld || Abs(position.x) > kEndOfWorld || Abs(position.y) > kEndOfWorld;
}

bool IsViewObstacle(const Frame& frame, const Hit& hit) {
  constexpr auto kLayer = static_cast<std::int32_t>(EngineLayers::ViewObstacle);
  if (const auto* const collider = frame.Get<Collider3D>(hit.entity)) return collider->layer == kLayer;
  const auto* const map = frame.Find(frame.Setup<RuntimeConfig>().Map);
  // A negative index means no static collider. An index beyond the map's list makes at() throw,
  // which ProjectileSystem catches.
  return map && hit.staticCollider >= 0 &&
         map->geometry.colliders.at(static_cast<std::size_t>(hit.staticCollider)).layer == kLayer;
}

// A hit on the cover of the target's squad counts, too.
bool IsWeaponTargetHit(const Frame& frame, EntityRef weaponEntity, EntityRef hit) {
  const auto* const weapon = frame.Get<Weapon>(weaponEntity);
  // A hit on the map has no entity and would otherwise equal the empty target of a weapon that
  // shoots at a place.
  if (!weapon || !frame.IsValid(hit)) return false;
  const auto* const unit = frame.Get<Unit>(weapon->target);
  const auto* const coverable = unit ? frame.Get<Coverable>(unit->squad) : nullptr;
  return hit == weapon->target || (coverable && hit == coverable->cover);
}

void CheckProjectileHit(Frame& frame, EntityRef entity, const Projectile& projectile, FPVector3 position) {
  const auto& queries = PhysicsSystem::Of(frame).Queries();
  const auto hits = queries.HitsOf(projectile.lineCastQueryIndex - 1);
  if (hits.empty()) return;
  auto hit = hits.front();
  // The velocity is already that of this tick, so this is the same step that the query covered.
  const auto way = projectile.kinematicBody.Velocity * frame.DeltaTime();
  // The query gave just the nearest hit. If that has fallen, the first thing that still stands on
  // the same step takes its place.
  if (HasFallen(frame, hit) && !FindStandingHit(frame, position, position + way, hit)) return;
  if (projectile.ignoreViewObstacles && IsViewObstacle(frame, hit) &&
      !IsWeaponTargetHit(frame, projectile.weaponEntity, hit.entity))
    return;
  OnProjectileHit(frame, entity, projectile, hit);
  if (projectile.shapeCastQueryIndex == 0) return;
  for (const auto& near : queries.HitsOf(projectile.shapeCastQueryIndex - 1))
    TrySendPropDamagedEvent(frame, near, hit.point, entity);
}

}  // namespace

void ProjectileHitSystem::Update(Frame& frame) {
  // Predicted frames queue nothing, so a projectile keeps the numbers it got before.
  if (frame.IsPredicted()) return;
  auto& queries = PhysicsSystem::Of(frame).Queries();
  for (auto [entity, projectile, transform] : frame.Filter<Projectile, Transform3D>()) {
    const auto end = transform.position + VelocityAfterTick(frame, projectile) * frame.DeltaTime();
    projectile.lineCastQueryIndex =
        1 + queries.AddLineCast(transform.position, end, kShotFilter, QueuedQueries::Hits::Nearest);
    if (projectile.damageRadius > 0)
      projectile.shapeCastQueryIndex =
          1 + queries.AddOverlap(Shape3D::Sphere(projectile.damageRadius), transform.position, {}, {});
  }
}

void ProjectileSystem::Update(Frame& frame) {
  for (auto [entity, projectile, transform] : frame.Filter<Projectile, Transform3D>()) {
    if (IsOutOfWorld(transform.position)) {
      DestroyProjectile(frame, entity);
      continue;
    }
    // Waits until a query has been queued for it, so that its first step isn't flown unchecked.
    if (projectile.lineCastQueryIndex == 0) continue;
    auto& velocity = projectile.kinematicBody.Velocity;
    velocity = VelocityAfterTick(frame, projectile);
    transform.rotation = FPQuaternion::LookRotation(velocity);
    try {
      // Predicted frames move the projectile but let no hit take effect.
      if (frame.IsVerified()) CheckProjectileHit(frame, entity, projectile, transform.position);
    } catch (const std::exception& error) {
      frame.Log(Severity::Error, error.what());
      // An error costs this one projectile, and the loop goes on with the others.
      DestroyProjectile(frame, entity);
    }
    // Comes after the check, which needs the position at the start of the step.
    transform.position += velocity * frame.DeltaTime();
  }
}

}  // namespace game::simulation
