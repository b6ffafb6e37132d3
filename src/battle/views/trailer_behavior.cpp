/*
 * Swings a trailer behind its target by setting its local pitch and yaw after the target has
 * moved. OnLateFrame compares the target's pose with that of the last frame and sums the
 * difference up in a Motion. UpdateTrailerAxis then pushes each axis against the turn, straightens
 * it when driving forward or bends it further when backing, and approaches the result at a limited
 * speed.
 */
#include "battle/views/trailer_behavior.h"

#include "platform/scene/space_math.h"
#include "platform/tasks/frame_loop.h"

namespace game::views {
namespace {

// Takes the short way round: from 350 to 10 with a step of 5 gives 355, not 345. Within a step it
// returns the goal itself, so 10 rather than 370.
float MoveTowardsAngle(float from, float to, float step) {
  const auto turn = DeltaAngle(from, to);
  return std::abs(turn) < step ? to : MoveTowards(from, from + turn, step);
}

}  // namespace

void TrailerBehavior::Visit(Fields& fields) {
  fields("targetObject", _targetObject);
  fields("maxYawAngle", _yaw.maxAngle);
  fields("yawSpeed", _yaw.speed);
  fields("yawStraighteningForce", _yaw.straighteningForce);
  fields("yawExaggeratingForce", _yaw.exaggeratingForce);
  fields("maxPitchAngle", _pitch.maxAngle);
  fields("pitchSpeed", _pitch.speed);
  fields("pitchStraighteningForce", _pitch.straighteningForce);
  fields("pitchExaggeratingForce", _pitch.exaggeratingForce);
  fields("lowSpeedThreshold", _lowSpeedThreshold);
  fields("highSpeedThreshold", _highSpeedThreshold);
  fields("maxSpeedCap", _maxSpeedCap);
  fields("minMovementThreshold", _minMovementThreshold);
  fields("forwardMovementThreshold", _forwardMovementThreshold);
  fields("backwardMovementThreshold", _backwardMovementThreshold);
  fields("baseRotationMultiplier", _baseRotationMultiplier);
  fields("highSpeedRotationMultiplier", _highSpeedRotationMultiplier);
  fields("minRotationEffectThreshold", _minRotationEffectThreshold);
  fields("significantTurnThreshold", _significantTurnThreshold);
  fields("majorTurnThreshold", _majorTurnThreshold);
  fields("highSpeedStraighteningReduction", _highSpeedStraighteningReduction);
  fields("largeDeviationAngleThreshold", _largeDeviationAngleThreshold);
  fields("straightMotionThreshold", _straightMotionThreshold);
  fields("largeDeviationStraighteningMultiplier", _largeDeviationStraighteningMultiplier);
  fields("backwardExaggerationMinAngle", _backwardExaggerationMinAngle);
  fields("directAngleApplyThreshold", _directAngleApplyThreshold);
  fields("highSpeedAngleIncreaseFactor", _highSpeedAngleIncreaseFactor);
  fields("highSpeedRotationSpeedMultiplier", _highSpeedRotationSpeedMultiplier);
}

void TrailerBehavior::OnEnable() {
  _yaw.angle = _pitch.angle = 0;
  if (!_targetObject) return;
  // Starting from the present pose keeps the first frame from seeing a jump since the trailer was
  // last enabled.
  _previousPosition = _targetObject->Position();
  _previousAngles = _targetObject->Angles();
}

void TrailerBehavior::OnLateFrame() {
  const auto seconds = GameTime::Delta();
  // A frame without time would divide by zero below; the previous pose stays, so its movement
  // counts in the next.
  if (!_targetObject || seconds <= 0) return;
  const auto position = _targetObject->Position();
  const auto angles = _targetObject->Angles();
  const auto displacement = position - std::exchange(_previousPosition, position);
  const auto before = std::exchange(_previousAngles, angles);

  constexpr float kFramesPerSecond = 60;
  // The thresholds are per frame of 1/60 s, so at 30 frames a second this is 2 and they double.
  const auto frames = seconds * kFramesPerSecond;
  const auto distance = Length(displacement);
  const auto ahead =
      distance > _minMovementThreshold * frames ? _targetObject->InverseTransformDirection(displacement).z : 0;
  const auto speed = std::min(distance / seconds, _maxSpeedCap);
  // Haste reaches 1 at the sum of both thresholds, not at the high one: with 2 and 4, a speed of 4
  // gives 0.5 and 6 gives 1, if the cap allows it.
  const Motion motion{.isForward = ahead > _forwardMovementThreshold * frames,
                      .isBackward = ahead < _backwardMovementThreshold * frames,
                      .haste = Clamp01((speed - _lowSpeedThreshold) / _highSpeedThreshold),
                      .seconds = seconds,
                      .frames = frames};
  UpdateTrailerAxis(_yaw, DeltaAngle(before.y, angles.y), motion);
  UpdateTrailerAxis(_pitch, DeltaAngle(before.x, angles.x), motion);
  GetTransform()->SetLocalAngles({_pitch.angle, _yaw.angle, GetTransform()->LocalAngles().z});
}

void TrailerBehavior::UpdateTrailerAxis(Axis& axis, float turn, const Motion& motion) const {
  const auto isSignificant = std::abs(turn) > _significantTurnThreshold * motion.frames;
  // Fast, sharp turns are enlarged here and again below: with multipliers of 1 and 0.5 and full
  // haste, a turn of 4 becomes 6, and then 9 against it.
  if (isSignificant) turn *= 1 + _highSpeedRotationMultiplier * motion.haste;

  const auto counterTurn = (_baseRotationMultiplier + _highSpeedRotationMultiplier * motion.haste) * turn;
  auto goal = axis.angle - (std::abs(counterTurn) > _minRotationEffectThreshold * motion.frames ? counterTurn : 0);
  // Forward, the goal nears 0; backward, it grows towards the side it already leans to, so -10
  // heads for -40 if the greatest angle is 40.
  if (motion.isForward)
    goal = MoveTowardsAngle(goal, 0, StraighteningStep(axis, goal, turn, motion));
  else if (motion.isBackward && std::abs(axis.angle) > _backwardExaggerationMinAngle)
    goal = MoveTowardsAngle(goal, std::copysign(axis.maxAngle, axis.angle), axis.exaggeratingForce * motion.seconds);

  // A sharp turn at speed may widen the limit; when it ends, the angle comes back at the pace of
  // step, so for some frames it can lie beyond maxAngle.
  const auto limit = axis.maxAngle * (isSignificant ? 1 + _highSpeedAngleIncreaseFactor * motion.haste : 1);
  const auto step = axis.speed * motion.seconds * (1 + _highSpeedRotationSpeedMultiplier * motion.haste);
  goal = std::clamp(goal, -limit, limit);
  axis.angle =
      std::abs(goal - axis.angle) < _directAngleApplyThreshold ? goal : MoveTowardsAngle(axis.angle, goal, step);
}

float TrailerBehavior::StraighteningStep(const Axis& axis, float goal, float turn, const Motion& motion) const {
  const auto turnPerFrame = std::abs(turn) / motion.frames;
  auto step = axis.straighteningForce * motion.seconds * (1 - _highSpeedStraighteningReduction * motion.haste);
  // With a reduction of 0.5 and full haste, the step is halved above, and a turn at half the major
  // threshold leaves three quarters of that.
  if (motion.haste > 0 && turnPerFrame > _significantTurnThreshold)
    step *= 1 - _highSpeedStraighteningReduction * Clamp01(turnPerFrame / _majorTurnThreshold);
  if (std::abs(goal) > _largeDeviationAngleThreshold && turnPerFrame < _straightMotionThreshold)
    step *= _largeDeviationStraighteningMultiplier;
  return step;
}

}  // namespace game::views
