/*
 * Decides which stance a soldier takes and applies it to his collider and his timer. The
 * configuration says which stances exist and allow shooting, and each animator holds the set that
 * is currently permitted; a stance must pass both to be chosen for shooting. The choosing
 * functions only return a stance, and ApplyShape carries it out. One timer serves both changes of
 * stance and the delay before aiming or repairing, so the later of two settings wins.
 */
#include "simulation/squads/human_animator_systems.h"

#include "platform/lockstep/frame.h"

namespace game::simulation {
namespace {

// A stance, as the configuration has it.
struct Pose {
  bool isEnabled = false;
  bool canShoot = false;
  AssetRef<ShapeData> shape;
};

// None, or several flags at once, gives a disabled pose that can't shoot and has an empty shape
// reference.
Pose PoseOf(const HumanAnimatorData& data, MovableShape shape) {
  switch (shape) {
    case MovableShape::Crouch: return {data.crouchPoseEnabled, data.crouchPoseCanShoot, data.crouchingShape};
    case MovableShape::Prone: return {data.lyingPoseEnabled, data.lyingPoseCanShoot, data.lyingShape};
    case MovableShape::Stand: return {data.standingPoseEnabled, data.standingPoseCanShoot, data.standingShape};
    default: return {};
  }
}

// The order is the preference in GetDesiredShootShape: standing first, prone last.
constexpr MovableShape kShapes[] = {MovableShape::Stand, MovableShape::Crouch, MovableShape::Prone};

// A missing asset yields the header's defaults, so callers need no null check.
const HumanAnimatorData& DataOf(const Frame& frame, const HumanAnimator& animator) {
  static const HumanAnimatorData kDefault;
  const auto* const data = frame.Find(animator.assetRef);
  return data ? *data : kDefault;
}

// True only for the hit that crosses the threshold. At 0.5, a fall from 0.6 to 0.5 counts and the
// next one from 0.5 to 0.4 doesn't.
bool FellPast(FP threshold, FP previous, FP current) { return previous > threshold && threshold >= current; }

}  // namespace

void SetState(const Frame& frame, HumanAnimator& animator, HumanAnimationState desiredState) {
  // Asking again for the current state doesn't restart the delay.
  if (animator.state == desiredState) return;
  if (desiredState != HumanAnimationState::Idle) animator.shapeChangeTimer = DataOf(frame, animator).AimDelay;
  animator.state = desiredState;
}

void ApplyShape(Frame& frame, EntityRef entity, MovableShape desiredShape) {
  auto* const animator = frame.Get<HumanAnimator>(entity);
  auto* const collider = frame.Get<Collider3D>(entity);
  if (!animator || !collider || animator->shape == desiredShape) return;
  const auto& data = DataOf(frame, *animator);
  const bool isKnown = desiredShape == MovableShape::Crouch || desiredShape == MovableShape::Prone;
  if (const auto* const shape = frame.Find(PoseOf(data, isKnown ? desiredShape : MovableShape::Stand).shape))
    shape->shape.ApplyTo(frame, *collider);
  // Lying down sets no time of its own and leaves a running timer as it is.
  if (desiredShape == MovableShape::Crouch)
    animator->shapeChangeTimer = data.shapeChangeTimeToCrouch;
  else if (desiredShape != MovableShape::Prone)
    animator->shapeChangeTimer =
        animator->shape == MovableShape::Crouch ? data.shapeChangeTimeToStand : data.lyingToStandTime;
  // Has to follow the choice of time above, which still needs the stance that is being left.
  animator->shape = desiredShape;
}

bool CanShoot(const Frame& frame, const HumanAnimator& animator, MovableShape shape) {
  return HasAny(animator.shapesEnabled, shape) && PoseOf(DataOf(frame, animator), shape).canShoot;
}

MovableShape GetDesiredShootShape(const Frame& frame, const HumanAnimator& animator, MovableShape currentShape) {
  if (CanShoot(frame, animator, currentShape)) return currentShape;
  for (const auto shape : kShapes)
    if (CanShoot(frame, animator, shape)) return shape;
  return currentShape;
}

MovableShape GetDesiredShootShapeOnDamage(Frame& frame, const HumanAnimator& animator, FP previousHealthRatio,
                                          FP currentHealthRatio, MovableShape currentShape) {
  const auto& data = DataOf(frame, animator);
  // Drawn before any return, so each call advances the shared generator by one whatever the
  // outcome. The same number serves both tests: with the defaults and 0.6 drawn, a standing
  // soldier doesn't crouch (0.5), but lies down if health falls from 0.3 to 0.2 (0.75).
  const auto drawn = frame.Rng().Next();
  if (currentShape == MovableShape::Prone) return currentShape;
  if (currentShape == MovableShape::Stand && CanShoot(frame, animator, MovableShape::Crouch) &&
      data.crouchChance >= drawn)
    return MovableShape::Crouch;
  if (!CanShoot(frame, animator, MovableShape::Prone)) return currentShape;
  const bool isFirst = FellPast(data.lyingChance1Health, previousHealthRatio, currentHealthRatio);
  if (!isFirst && !FellPast(data.lyingChance2Health, previousHealthRatio, currentHealthRatio)) return currentShape;
  return (isFirst ? data.lyingChance1 : data.lyingChance2) >= drawn ? MovableShape::Prone : currentShape;
}

bool TryChangeToShootShape(Frame& frame, EntityRef entity) {
  const auto* const animator = frame.Get<HumanAnimator>(entity);
  if (!animator) return false;
  // The result is the current stance both when it can shoot and when no stance can, and nothing
  // changes in either case.
  const auto desired = GetDesiredShootShape(frame, *animator, animator->shape);
  if (desired == animator->shape) return false;
  ApplyShape(frame, entity, desired);
  return true;
}

void HumanAnimatorSystemAdd::OnAdded(Frame& frame, EntityRef, HumanAnimator& animator) {
  for (const auto shape : kShapes)
    if (PoseOf(DataOf(frame, animator), shape).isEnabled) animator.shapesEnabled = animator.shapesEnabled | shape;
}

void HumanAnimatorSystem::Update(Frame& frame) {
  // The last step may end below zero, for example 0.05 less 0.1, so a finished timer is zero or
  // less.
  for (auto [entity, animator] : frame.Filter<HumanAnimator>())
    if (animator.shapeChangeTimer > 0) animator.shapeChangeTimer -= frame.DeltaTime();
}

// Permission can be withdrawn freely but given only for a stance that the configuration enables.
// The current stance stays as it is, even if it has just been forbidden.
void HumanAnimatorSystem::OnHumanPosePermission(Frame& frame, EntityRef e, MovableShape shape, bool isEnabled) {
  auto* const animator = frame.Get<HumanAnimator>(e);
  if (!animator) return;
  if (!isEnabled)
    animator->shapesEnabled = animator->shapesEnabled & ~shape;
  else if (PoseOf(DataOf(frame, *animator), shape).isEnabled)
    animator->shapesEnabled = animator->shapesEnabled | shape;
}

void HumanAnimatorSystem::OnHumanChangePose(Frame& frame, EntityRef e, MovableShape shape, HumanAnimationState state) {
  auto* const animator = frame.Get<HumanAnimator>(e);
  if (!animator) return;
  // The stance comes first, so that on entering a new state other than Idle the aiming delay
  // replaces the time of the change.
  ApplyShape(frame, e, shape);
  SetState(frame, *animator, state);
}

// A soldier who is ordered to move stands up.
void HumanAnimatorSystem::OnMoveTargetChanged(Frame& frame, EntityRef e, FPVector2) {
  // Does nothing for a soldier who already stands, so repeated orders don't restart his timer.
  ApplyShape(frame, e, MovableShape::Stand);
}

}  // namespace game::simulation
