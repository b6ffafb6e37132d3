/*
 * Works out a unit's speeds from its configuration and all that modifies them, and changes its
 * speed and rotation by one tick. ChangeMoveSpeed and Rotate write straight into the stats and the
 * transform of the MovingUnit, and each call advances them by a whole DeltaTime. Both pick the
 * forward or the backward MovementData first, since the two gears have their own limits. The
 * position isn't changed here.
 */
#include "simulation/movement/movable_data.h"

#include "platform/core/fields.h"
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
// Serves for degrees and also for the sine of an angle, see Rotate.
constexpr FP kAngleTolerance = FP::FromRaw(65);  // 0.001, rounded down

FP Modified(const Frame& frame, NumericModifierKey key, FP value) {
  return frame.Setup<RuntimeConfig>().GlobalBattleModifiers.ApplyModifier(key, value);
}

FP BuffFactor(const Frame& frame, EntityRef entity, EffectType type) {
  const auto* const buffs = frame.Get<BuffList>(entity);
  // 1 leaves the product unchanged for entities without buffs.
  return buffs ? buffs->GetEffectValue(frame, type) : 1;
}

// Upright, with the front to this direction of length 1. Of both parts the larger one is found first.
FPQuaternion FacingTo(FPVector2 front) {
  // The parts are the sine and cosine of half the angle. The larger is at least about 0.707, so
  // the division for the smaller one never comes near 0. Front (1, 0), a quarter turn to the
  // right, gives 0.707 for both.
  const auto larger = Sqrt((1 + Abs(front.y)) / 2);
  const auto smaller = front.x / (larger * 2);
  if (front.y >= 0) return {0, smaller, 0, larger};
  return {0, larger * Sign(front.x), 0, Abs(smaller)};
}

}  // namespace

FP MovementData::GetMaxSpeed(const Frame& frame, EntityRef entity) const {
  return WithHaste(frame, entity, GetLastingMaxSpeed(frame, entity));
}

FP MovementData::GetLastingMaxSpeed(const Frame& frame, EntityRef entity) const {
  return GetModifiers(frame, entity).movementSpeed.GetModifiedBase(moveMaxSpeed);
}

// The factors multiply: speed 4 with a buff of 1.5 and a skill of 0.1 gives 4 * 1.5 * 1.1 = 6.6,
// and the modifier of the battle is applied to that.
FP MovementData::WithHaste(const Frame& frame, EntityRef entity, FP speed) {
  speed *= BuffFactor(frame, entity, EffectType::MaxSpeed);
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
  // The way to brake from v with deceleration a is v * v / (2 * a): speed 6 and deceleration 9
  // need 36 / 18 = 2. The square makes the sign in reverse irrelevant. The deceleration must not
  // be 0.
  return speed * speed / (MovementDataOf(!stats.moveBackward).GetMoveDeceleration(frame) * 2);
}

FP MovableData::GetMoveMaxSpeed(const MovingUnit& unit) const {
  if (unit.stats.moveBackward) return backwardMovement.GetMaxSpeed(unit.frame, unit.entity);
  const auto* const component = unit.frame.Get<Unit>(unit.entity);
  // A speed that depends on the position replaces the unit's own, but not in reverse or on a
  // retreat. Haste is applied on top, as it is to the unit's own speed.
  if (component && component->state != UnitState::Retreat)
    if (const auto speed = TryGetMaxSpeedDependsOnPosition(unit.frame, unit.entity))
      return MovementData::WithHaste(unit.frame, unit.entity, *speed);
  return forwardMovement.GetMaxSpeed(unit.frame, unit.entity);
}

void MovableData::ChangeMoveSpeed(const MovingUnit& unit, FP speedDesired) const {
  auto& speed = unit.stats.movement.moveSpeed;
  if (speed == speedDesired) return;
  // The current direction of travel chooses the gear, and the wanted one only when the unit
  // stands. Going from 3 to -2 therefore brakes with the forward deceleration.
  const auto& data = MovementDataOf(speed > 0 || (speed == 0 && speedDesired > 0));
  const bool isSpeedingUp = speedDesired * speed > 0 && Abs(speed) < Abs(speedDesired);
  const auto rate = isSpeedingUp ? data.GetMoveAcceleration(unit.frame) : data.GetMoveDeceleration(unit.frame);
  speed = MoveTowards(speed, speedDesired, unit.frame.DeltaTime() * rate);
}

FP MovableData::RotateToLookDirection(const MovingUnit& unit) const {
  return Rotate(unit, unit.stats.lookDirection, true);
}

FP MovableData::RotateToPoint(const MovingUnit& unit, FPVector2 point) const {
  return Rotate(unit, point - unit.transform.position.XZ(), !unit.stats.moveBackward);
}

FP MovableData::Rotate(const MovingUnit& unit, FPVector2 direction, bool forward) const {
  auto& [moveSpeed, maxFactor, rotationSpeed] = unit.stats.movement;
  const FP sign = forward ? 1 : -1;
  // In reverse the wanted front points away from the direction, so that the back faces it.
  const auto wanted = direction.Normalized() * sign;
  if (wanted == FPVector2()) return rotationSpeed = 0;
  const auto front = unit.transform.Forward().XZ();
  const auto side = Cross(wanted, front);  // above 0 to the right
  const auto angle = Atan2Degrees(Abs(side), Dot(wanted, front));
  // Only a standing unit stops adjusting here; a moving one is still set exactly onto its way
  // below.
  if (moveSpeed == 0 && angle <= kAngleTolerance) {
    rotationSpeed = 0;
    return angle;
  }

  const auto& data = MovementDataOf(forward);
  const auto dt = unit.frame.DeltaTime();
  const auto speedMax = data.GetRotationMaxSpeed(unit.frame, unit.entity);
  // The most degrees that this tick allows. With 0.05 seconds and 90 degrees a second that is 4.5,
  // so an angle of 20 leaves 15.5.
  auto possible = dt * speedMax;
  if (IsAtFullRotation(angle)) {
    rotationSpeed = Abs(side) > kAngleTolerance ? speedMax * Sign(side) : 0;
  } else {
    // As fast as in the last tick, while that becomes less and less.
    possible = dt * Abs(rotationSpeed);
    const auto slow = angle > 1 ? speedMax * sign * kSlowMaxRotation : 0;
    rotationSpeed = MoveTowards(rotationSpeed, slow, dt * data.rotationDeceleration);
  }
  const bool isEnough = angle <= possible;
  // If the rest fits into this tick, the wanted front is taken as it is. The unit neither
  // overshoots nor keeps a rest from rounding.
  unit.transform.rotation = FacingTo(isEnough ? wanted : RotateOnAngle(front, possible * Sign(side)));
  return isEnough ? 0 : angle - possible;
}

bool MovableData::IsAtFullRotation(FP angle) const { return angle >= kAngleForDecelerationRotation; }

bool WheeledMovableData::CanMoveBackward(const Transform3D& transform, FPVector2 target) const {
  const auto way = target - transform.position.XZ();
  // Compares squares, which spares a root. With both limits at 30, a target 10 away and 20 degrees
  // off straight behind is reached in reverse, one 40 away isn't.
  return reversedGearForTargetDistance * reversedGearForTargetDistance >= way.SquaredLength() &&
         reversedGearForTargetInAngle >= AngleDegrees(way.Normalized(), -transform.Forward().XZ());
}

void MovementData::Visit(Fields& fields) {
  fields("moveMaxSpeed", moveMaxSpeed);
  fields("moveAcceleration", moveAcceleration);
  fields("moveDeceleration", moveDeceleration);
  fields("rotationMaxSpeed", rotationMaxSpeed);
  fields("rotationAcceleration", rotationAcceleration);
  fields("rotationDeceleration", rotationDeceleration);
  fields("minDecelerationSpeed", minDecelerationSpeed);
}

void MovableData::Visit(Fields& fields) {
  fields("forwardMovement", forwardMovement);
  fields("backwardMovement", backwardMovement);
  fields("navMeshSurface", navMeshSurface);
  fields("angleOnTargetBeforeDeceleration", angleOnTargetBeforeDeceleration);
}

void HumanMovableData::Visit(Fields& fields) {
  MovableData::Visit(fields);
  fields("rotateAccelerationModifier", rotateAccelerationModifier);
  fields("percentFromMaxSpeedToUseRotationAcceleration", percentFromMaxSpeedToUseRotationAcceleration);
}

void WheeledMovableData::Visit(Fields& fields) {
  MovableData::Visit(fields);
  fields("reversedGearForTargetDistance", reversedGearForTargetDistance);
  fields("reversedGearForTargetInAngle", reversedGearForTargetInAngle);
  fields("minSpeedPercentForMaxRotation", minSpeedPercentForMaxRotation);
  fields("minSpeedPercentForMaxRotationBetweenWaypoint", minSpeedPercentForMaxRotationBetweenWaypoint);
}

}  // namespace game::simulation
