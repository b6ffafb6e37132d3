/*
 * Turns turrets and their barrels step by step towards a target or back to rest, and works out
 * where they are in the world. Rotation is kept in the parent's space, so a turret moves along
 * with its parent, and world values are derived from parentTransform3D. That is a copy, so
 * UpdateTransform has to run after the parent moves, before world positions are read. The data
 * assets hold the speeds and limits, while the state that changes is in Turret.
 */
#include "simulation/weapons/turret.h"

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"
#include "simulation/model/math.h"

namespace game::simulation {

FPVector3 Turret::FirePointWorldPosition() const {
  // The barrel is raised first and then turned with the turret, so the factors can't be swapped.
  const auto barrel = localTransform3D.rotation * FPQuaternion::AngleAxis(barrelRotation, FPVector3::Right());
  return parentTransform3D.ToWorld(localTransform3D.position + barrel * firePointLocalPosition);
}

void Turret::UpdateTransform(Frame& frame, EntityRef self) {
  // If the parent is gone, the turret stays where it last was. The barrel's angle isn't part of
  // the entity's rotation, only of the fire point.
  if (const auto* const parent = frame.Get<Transform3D>(parentEntity)) parentTransform3D = *parent;
  if (auto* const transform = frame.Get<Transform3D>(self)) *transform = {WorldPosition(), WorldRotation()};
}

TurretData::Aim TurretData::RotateToTarget(const Frame& frame, Turret& turret, FPVector3 aimPoint, FP fireRange,
                                           bool isMortarMode) const {
  const auto* const parent = frame.Get<Transform3D>(turret.parentEntity);
  // The parent is looked up afresh here, so the direction fits its present rotation. Only x and z
  // matter for the turn: a way of (1, 0, 1) gives a goal of 45 degrees.
  const auto way = (parent ? parent->ToLocal(aimPoint) : aimPoint) - turret.localTransform3D.position;
  const auto goal = FPQuaternion::Yaw(Atan2Degrees(way.x, way.z));
  RotateTurret(turret, goal, TurretTurnRate * frame.DeltaTime());
  // Measured after this tick's turn and against the full goal, so a turret held back by its
  // traverse limit still reports what is missing and isn't on target.
  const auto angle = AngleDegrees(turret.localTransform3D.rotation, goal);

  // The barrel follows the distance, not the way that a shot takes.
  const auto [near, far] = GetBarrelAngles(isMortarMode);
  // From near to far in step with the distance: with angles of 0 and -30, a target at half the
  // range raises the barrel to -15. As the divisor, fireRange has to be above 0.
  const auto barrelGoal = Lerp(near, far, Distance(turret.WorldPosition(), aimPoint) / fireRange);
  turret.barrelRotation = MoveTowards(turret.barrelRotation, barrelGoal, BarrelTurnRate * frame.DeltaTime());
  return {Abs(turret.barrelRotation - barrelGoal) <= TargetingAngleErrorMax && angle <= TargetingAngleErrorMax, angle};
}

// Leaves out the traverse limits, since the way back to rest only makes the angle smaller.
void TurretData::RotateToIdle(const Frame& frame, Turret& turret) const {
  auto& rotation = turret.localTransform3D.rotation;
  if (rotation != turret.identityLocalRotation)
    rotation = RotateTowards(rotation, turret.identityLocalRotation, TurretTurnRate * frame.DeltaTime());
  turret.barrelRotation = MoveTowards(turret.barrelRotation, 0, BarrelTurnRate * frame.DeltaTime());
}

// Turns first and then pulls the turret back if it has gone past its limit. The side is judged in
// the parent's space, by the sign of x.
void TurretData::RotateTurret(Turret& turret, FPQuaternion goal, FP maxAngle) const {
  auto& rotation = turret.localTransform3D.rotation;
  rotation = RotateTowards(rotation, goal, maxAngle);
  if (!LimitTraverse) return;
  const auto& idle = turret.identityLocalRotation;
  const auto forward = rotation * FPVector3::Forward();
  const bool isRight = forward.x > 0;
  const auto limit = isRight ? RightTraverse : LeftTraverse;
  // Height is taken out of the direction, so a tilt alone doesn't use up the traverse.
  if (AngleDegrees(idle * FPVector3::Forward(), {forward.x, 0, forward.z}) <= limit) return;
  // A weapon that is mounted backwards turns the other way to get to the same side.
  const bool isBackwards = CosDegrees(idle.EulerAngles().y) < 0;
  const auto angles = rotation.EulerAngles();
  // With a limit of 30 on the right, a turret at rest at 0 stops at 30. One at rest at 180 gets
  // -30 and stops at 150, which also points to the right.
  rotation = idle * FPQuaternion::Euler({angles.x, isRight == isBackwards ? -limit : limit, angles.z});
}

// RotateToTarget gets its angles through this, so the mortar mode changes only the barrel's goal
// and not how the turret turns.
TurretData::BarrelAngles ArtilleryTurretData::GetBarrelAngles(bool isMortarMode) const {
  return isMortarMode ? BarrelAngles{BarrelMinAngleMortar, BarrelMaxAngleMortar}
                      : TurretData::GetBarrelAngles(isMortarMode);
}

void Turret::Visit(Fields& fields) {
  fields("assetConf", assetConf);
  fields("parentEntity", parentEntity);
  fields("firePointLocalPosition", firePointLocalPosition);
  fields("barrelRotation", barrelRotation);
  fields("identityLocalRotation", identityLocalRotation);
  fields("localTransform3D", localTransform3D);
  fields("parentTransform3D", parentTransform3D);
}

void TurretSpawn::Visit(Fields& fields) {
  fields("assetConf", assetConf);
  fields("weaponAssetConf", weaponAssetConf);
  fields("localPosition", localPosition);
  fields("yAxisRotation", yAxisRotation);
  fields("turretLength", turretLength);
  fields("parentedTo", parentedTo);
}

void TurretData::Visit(Fields& fields) {
  fields("TurretTurnRate", TurretTurnRate);
  fields("BarrelTurnRate", BarrelTurnRate);
  fields("LimitTraverse", LimitTraverse);
  fields("LeftTraverse", LeftTraverse);
  fields("RightTraverse", RightTraverse);
  fields("TargetingAngleErrorMax", TargetingAngleErrorMax);
  fields("BarrelMinAngle", BarrelMinAngle);
  fields("BarrelMaxAngle", BarrelMaxAngle);
}

void ArtilleryTurretData::Visit(Fields& fields) {
  TurretData::Visit(fields);
  fields("BarrelMinAngleMortar", BarrelMinAngleMortar);
  fields("BarrelMaxAngleMortar", BarrelMaxAngleMortar);
}

}  // namespace game::simulation
