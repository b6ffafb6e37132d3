#include "simulation/movement/movable_data.h"

#include "platform/lockstep/frame.h"
#include "platform/lockstep/transform.h"
#include "simulation/buffs/buff_list.h"
#include "simulation/flow/players.h"
#include "simulation/model/math.h"
#include "simulation/model/runtime_config.h"
#include "simulation/movement/squads_group.h"
#include "simulation/skills/skill_lookup.h"
#include "simulation/squads/unit.h"

namespace game::simulation {
namespace {

constexpr FP kAngleForDecelerationRotation = 13;
constexpr FP kSlowMaxRotation = 0.5_fp;
constexpr FP kAngleTolerance = FP::FromRaw(65);

FP Modified(const Frame& frame, NumericModifierKey key, FP value) {
  return frame.Setup<RuntimeConfig>().GlobalBattleModifiers.ApplyModifier(key, value);
}

FP BuffFactor(const Frame& frame, EntityRef entity, EffectType type) {
  const auto* const buffs = frame.Get<BuffList>(entity);
  return buffs ? buffs->GetEffectValue(frame, type) : 1;
}

// At full rate, to the side where the direction lies.
FP FullRotation(FPVector3 direction, int sign, FP speedMax) {
  return Abs(direction.x) > kAngleTolerance ? speedMax * sign * Sign(direction.x) : 0;
}

}  // namespace

FP MovementData::GetMaxSpeed(const Frame& frame, EntityRef entity) const {
  auto speed = GetModifiers(frame, entity).movementSpeed.GetModifiedBase(moveMaxSpeed) *
               BuffFactor(frame, entity, EffectType::MaxSpeed);
  if (const auto* const owner = frame.Get<PlayerComponent>(entity))
    speed *= 1 + GetSkillMultiplier(frame, owner->value, SkillType::IncreaseSpeedAndPower).value;
  return Modified(frame, NumericModifierKey::MoveMaxSpeedModifier, speed);
}

FP MovementData::GetRotationMaxSpeed(const Frame& frame, EntityRef entity) const {
  return Modified(frame, NumericModifierKey::RotationSpeedModifier,
                  GetModifiers(frame, entity).rotationSpeed.GetModifiedBase(rotationMaxSpeed) *
                      BuffFactor(frame, entity, EffectType::RotationMaxSpeed));
}

FP MovementData::GetMoveAcceleration(const Frame& frame) const {
  return Modified(frame, NumericModifierKey::AccelerationModifier, moveAcceleration);
}

FP MovementData::GetMoveDeceleration(const Frame& frame) const {
  return Modified(frame, NumericModifierKey::DecelerationModifier, moveDeceleration);
}

FP MovableData::GetStoppingDistance(const Frame& frame, const MovableStats& stats) const {
  const auto speed = stats.movement.moveSpeed;
  return speed * speed / (MovementDataOf(!stats.moveBackward).GetMoveDeceleration(frame) * 2);
}

FP MovableData::GetMoveMaxSpeed(const MovingUnit& unit) const {
  if (unit.stats.moveBackward) return backwardMovement.GetMaxSpeed(unit.frame, unit.entity);
  const auto* const component = unit.frame.Get<Unit>(unit.entity);
  if (component && component->state != UnitState::Retreat)
    if (const auto speed = TryGetMaxSpeedDependsOnPosition(unit.frame, unit.entity)) return *speed;
  return forwardMovement.GetMaxSpeed(unit.frame, unit.entity);
}

void MovableData::ChangeMoveSpeed(const MovingUnit& unit, FP speedDesired) const {
  auto& speed = unit.stats.movement.moveSpeed;
  if (speed == speedDesired) return;
  const auto& data = MovementDataOf(speed > 0 || (speed == 0 && speedDesired > 0));
  const bool isSpeedingUp = speedDesired * speed > 0 && Abs(speed) < Abs(speedDesired);
  const auto rate = isSpeedingUp ? data.GetMoveAcceleration(unit.frame) : data.GetMoveDeceleration(unit.frame);
  speed = MoveTowards(speed, speedDesired, unit.frame.DeltaTime() * rate);
}

void MovableData::RotateToLookDirection(const MovingUnit& unit) const { Rotate(unit, unit.stats.lookDirection, true); }

void MovableData::RotateToPoint(const MovingUnit& unit, FPVector2 point) const {
  Rotate(unit, point - unit.transform.position.XZ(), !unit.stats.moveBackward);
}

void MovableData::Rotate(const MovingUnit& unit, FPVector2 direction, bool forward) const {
  auto& rotationSpeed = unit.stats.movement.rotationSpeed;
  if (direction == FPVector2()) {
    rotationSpeed = 0;
    return;
  }
  const auto heading = FPVector3::FromXZ(direction.Normalized());
  const auto local = (unit.transform.rotation.Inverse() * heading).Normalized();
  const auto& data = MovementDataOf(forward);
  const auto dt = unit.frame.DeltaTime();
  const auto sign = forward ? 1 : -1;
  const auto [current, max] = GetCurrentAndMaxRotationSpeed(
      local, sign, rotationSpeed, data.GetRotationMaxSpeed(unit.frame, unit.entity), dt * data.rotationDeceleration);
  rotationSpeed = current;
  const auto desired = FPQuaternion::LookRotation(heading * sign);
  if (!TryStopRotationAtPoint(unit, desired))
    unit.transform.rotation = RotateTowards(unit.transform.rotation, desired, dt * max);
}

// Close to its heading a vehicle turns as fast as it did in the last tick, while that becomes less and less.
MovableData::Turn MovableData::GetCurrentAndMaxRotationSpeed(FPVector3 direction, int sign, FP rotationSpeed,
                                                             FP speedMax, FP maxChange) const {
  const auto angle = AngleDegrees(direction, FPVector3::Forward() * sign);
  if (angle >= kAngleForDecelerationRotation) return {FullRotation(direction, sign, speedMax), speedMax};
  const auto slow = angle > 1 ? speedMax * sign * kSlowMaxRotation : 0;
  return {MoveTowards(rotationSpeed, slow, maxChange), Abs(rotationSpeed)};
}

bool MovableData::TryStopRotationAtPoint(const MovingUnit& unit, FPQuaternion rotation) const {
  auto& movement = unit.stats.movement;
  if (movement.moveSpeed != 0 || AngleDegrees(unit.transform.rotation, rotation) > kAngleTolerance) return false;
  movement.rotationSpeed = 0;
  return true;
}

MovableData::Turn HumanMovableData::GetCurrentAndMaxRotationSpeed(FPVector3 direction, int sign, FP, FP speedMax,
                                                                  FP) const {
  return {FullRotation(direction, sign, speedMax), speedMax};
}

bool WheeledMovableData::IsCanMoveBackward(const Transform3D& transform, FPVector2 target) const {
  const auto way = target - transform.position.XZ();
  return reversedGearForTargetDistance * reversedGearForTargetDistance >= way.SquaredLength() &&
         reversedGearForTargetInAngle >= AngleDegrees(way.Normalized(), -transform.Forward().XZ());
}

}  // namespace game::simulation
