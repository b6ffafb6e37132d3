/*
 * Keeps what a weapon aims at and lists its state for Fields. Both public setters decide whether
 * the target counts as another one. The private setter then drops the progress made against the
 * old one: the sighted shots and the high angle.
 */
#include "simulation/weapons/weapon.h"

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"
#include "simulation/weapons/weapon_data.h"

namespace game::simulation {

void Weapon::SetTarget(EntityRef newTarget) { SetTarget(newTarget, newTarget != target, aimPoint); }

void Weapon::SetTarget(EntityRef newTarget, FPVector3 position) {
  // A known target may move without losing the sighted shots. With no target the position itself
  // is the target, so another position counts as a change.
  SetTarget(newTarget, newTarget != target || (!newTarget && position != aimPoint), position);
}

void Weapon::SetTarget(EntityRef newTarget, bool isOther, FPVector3 position) {
  target = newTarget;
  aimPoint = position;
  targetChanged = isOther;
  if (!isOther) return;
  highAngleMode = false;
  sightedShots = 0;
}

void Weapon::ClearTarget() {
  // The flamethrower takes a zero aim point to mean that it fires where its nozzle points.
  aimPoint = {};
  target = {};
  targetChanged = false;
  highAngleMode = false;
}

FP Weapon::GetFireRange(const Frame& frame) const {
  const auto* const config = frame.Find(assetConfId);
  return config ? config->GetFireRange(frame, owner) : 0;
}

void WeaponStats::Visit(Fields& fields) {
  fields("nextShootDelay", nextShootDelay);
  fields("afterAimDelay", afterAimDelay);
  fields("currentReloadTime", currentReloadTime);
  fields("firePrepareTime", firePrepareTime);
  fields("fireTime", fireTime);
  fields("currentClipAmmo", currentClipAmmo);
  fields("isPreparedToFire", isPreparedToFire);
  fields("shadowReloading", shadowReloading);
}

void Weapon::Visit(Fields& fields) {
  fields("assetConfId", assetConfId);
  fields("entity", entity);
  fields("owner", owner);
  fields("target", target);
  fields("aimPoint", aimPoint);
  fields("targetDistance", targetDistance);
  fields("lastFireTime", lastFireTime);
  fields("data", data);
  fields("sightedShots", sightedShots);
  fields("isMain", isMain);
  fields("disabled", disabled);
  fields("targetChanged", targetChanged);
  fields("checkParabola", checkParabola);
  fields("highAngleMode", highAngleMode);
}

}  // namespace game::simulation
