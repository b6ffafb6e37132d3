#include "simulation/weapons/weapon.h"

#include "platform/lockstep/frame.h"
#include "simulation/weapons/weapon_data.h"

namespace game::simulation {

void Weapon::SetTarget(EntityRef newTarget) { SetTarget(newTarget, newTarget != target, aimPoint); }

void Weapon::SetTarget(EntityRef newTarget, FPVector3 position) {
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
  aimPoint = {};
  target = {};
  targetChanged = false;
  highAngleMode = false;
}

FP Weapon::GetFireRange(const Frame& frame) const {
  const auto* const config = frame.Find(assetConfId);
  return config ? config->GetFireRange(frame, owner) : 0;
}

}  // namespace game::simulation
