/*
 * Turns turrets, runs weapons and refills clips in quiet times. The first system hands each weapon
 * with a turret to UpdateWeapon, which aims, lets the weapon's data decide whether a shot falls,
 * and then stamps the squad's lastFireTime. The second reads that stamp and lastDamageTime to
 * start a shadow reload on weapons without a target, and a hit scored by the owner interrupts it.
 * Both keep their state in the frame's components.
 */
#include "simulation/weapons/weapon_systems.h"

#include "platform/lockstep/frame.h"
#include "platform/lockstep/physics/physics_system.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/squad_lookup.h"
#include "simulation/squads/unit.h"
#include "simulation/weapons/damager.h"
#include "simulation/weapons/targets.h"
#include "simulation/weapons/weapon_data.h"

namespace game::simulation {
namespace {

constexpr FP kPoseAfterShot = 3;  // seconds for which a turret stays as it was

// Where the target's collider lies, not turned with it.
FPVector3 TargetCenter(const Frame& frame, EntityRef target) {
  const auto* const collider = frame.Get<Collider3D>(target);
  return collider ? collider->shape.position : FPVector3();
}

// Needs a clip that isn't full, no reload under way, no valid target, and more than
// ShadowReloadTime since both of the squad's stamps. True also means that the weapon's data was
// found, so the caller uses it unchecked.
bool IsValidForShadowReload(const Frame& frame, const Weapon& weapon) {
  if (weapon.disabled || weapon.data.shadowReloading || weapon.data.currentReloadTime > 0) return false;
  if (!frame.IsValid(weapon.owner) || frame.IsValid(weapon.target)) return false;
  const auto* const squad = SquadOf(frame, weapon.owner);
  const auto* const data = squad ? frame.Find(weapon.assetConfId) : nullptr;
  return data && weapon.data.currentClipAmmo < data->ClipAmmoMax &&
         data->ShadowReloadTime < frame.GameTime() - squad->lastDamageTime &&
         data->ShadowReloadTime < frame.GameTime() - squad->lastFireTime;
}

}  // namespace

void WeaponSystem::Update(Frame& frame) {
  if (frame.IsPredicted()) return;
  for (auto [entity, weapon, turret, transform] : frame.Filter<Weapon, Turret, Transform3D>())
    UpdateWeapon(frame, entity, weapon, turret);
}

void WeaponSystem::UpdateWeapon(Frame& frame, EntityRef entity, Weapon& weapon, Turret& turret) const {
  const auto* const data = frame.Find(weapon.assetConfId);
  const auto* const turretData = frame.Find(turret.assetConf);
  const auto turnToIdle = [&] {
    if (turretData) turretData->RotateToIdle(frame, turret);
    turret.UpdateTransform(frame, entity);
  };
  if (weapon.disabled) turnToIdle();
  if (weapon.disabled || !weapon.owner) return weapon.ClearTarget();
  if (!data || !turretData) return;

  const bool hasTarget = frame.IsValid(weapon.target);
  // A target that is set but no longer valid counts as neither, so the turret doesn't go on firing
  // at the aimPoint it left behind.
  const bool hasArea = !weapon.target && weapon.aimPoint != FPVector3();
  if (!hasTarget && !hasArea) {
    // Runs without permission to fire, so that reloads and a burst already begun still move on.
    if (data->Update(frame, weapon, false) || frame.GameTime() < weapon.lastFireTime + kPoseAfterShot)
      turret.UpdateTransform(frame, entity);
    else
      turnToIdle();
    return;
  }
  if (hasTarget) weapon.aimPoint = GetTargetPosition(frame, weapon.target) + TargetCenter(frame, weapon.target);
  const auto* const owner = frame.Get<Transform3D>(weapon.owner);
  if (!owner || weapon.aimPoint == FPVector3()) {
    turnToIdle();
    data->Update(frame, weapon, false);
    return;
  }

  weapon.targetDistance = Distance(owner->position, weapon.aimPoint);
  const auto range = data->GetFireRange(frame, weapon.owner);
  if (const auto* const damager = frame.Get<Damager>(weapon.owner); damager && weapon.checkParabola)
    weapon.highAngleMode = !damager->targetInLineOfSight;
  const auto aim = turretData->RotateToTarget(frame, turret, weapon.aimPoint, range, weapon.highAngleMode);
  turret.UpdateTransform(frame, entity);
  // The delay is set anew in each tick with so large an angle, so it can run out only after the
  // turret has come close.
  if (aim.angle >= data->AimingDelayAngle || weapon.targetChanged) {
    weapon.targetChanged = false;
    weapon.data.afterAimDelay = data->AimingDelay;
  }
  // A target exactly at the range counts as within it. The stamps follow only a shot, and the
  // squad's holds back its shadow reloads.
  if (!data->Update(frame, weapon, aim.isOnTarget && range >= weapon.targetDistance)) return;
  weapon.lastFireTime = frame.GameTime();
  if (auto* const squad = SquadOf(frame, weapon.owner)) squad->lastFireTime = frame.GameTime();
}

void WeaponSystem::OnMoveTargetChanged(Frame& frame, EntityRef entity, FPVector2 /*newMoveTarget*/) {
  const auto* const damager = frame.Get<Damager>(entity);
  if (auto* const weapon = damager ? frame.Get<Weapon>(damager->mainWeaponEntity) : nullptr) weapon->data.fireTime = 0;
}

void ShadowWeaponReloadSystem::Update(Frame& frame) {
  for (auto [entity, weapon] : frame.Filter<Weapon>())
    if (IsValidForShadowReload(frame, weapon)) frame.Find(weapon.assetConfId)->ReloadStart(frame, weapon, true);
}

void ShadowWeaponReloadSystem::OnHit(Frame& frame, CustomHit hit) {
  const auto* const damager = frame.IsValid(hit.shooterRef) ? frame.Get<Damager>(hit.shooterRef) : nullptr;
  if (!damager || !frame.Has<Unit>(hit.shooterRef)) return;
  for (const auto entity : frame.Resolve(damager->weapons))
    if (auto* const weapon = frame.Get<Weapon>(entity)) weapon->data.ReloadInterrupt();
}

}  // namespace game::simulation
