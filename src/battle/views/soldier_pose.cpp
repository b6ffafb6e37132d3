/*
 * Computes a soldier's pose in late frames from the animator's parameters, layer states and times,
 * and writes it to four parts of the model. A pose is a weighted sum of fixed stances:
 * LivingStance moves the weights _stride, _aim, _kneel and _lie towards their targets and adds
 * short actions on top, while DyingStance starts from the kneeling and lying weights as they last
 * were. Show turns the sum into offsets from the rest positions taken in OnWake, so frames don't
 * add up.
 */
#include "battle/views/soldier_pose.h"

#include <numbers>

#include "battle/views/view_helpers.h"
#include "framework/scene/view_extensions.h"
#include "platform/core/random.h"
#include "platform/tasks/frame_loop.h"
#include "platform/world/mesh_renderer.h"
#include "platform/world/model.h"

namespace game::views {

// How far the parts are from their rest. Angles are degrees; a positive one tips the body forward, and swings arms and
// legs back. The height is a part of that of the hip.
struct SoldierPose::Stance {
  float height = 0;
  float body = 0;
  float arms = 0;
  float armsAcross = 0;
  float recoil = 0;  // metres
  float rightLeg = 0;
  float leftLeg = 0;

  // Sums field by field through member pointers. A field left out of this list would never reach
  // the sum.
  Stance& Add(const Stance& other, float weight) {
    for (const auto part : {&Stance::height, &Stance::body, &Stance::arms, &Stance::armsAcross, &Stance::recoil,
                            &Stance::rightLeg, &Stance::leftLeg})
      this->*part += other.*part * weight;
    return *this;
  }

  static const Stance kStep, kBounce, kRun, kCarry, kKneel, kProne, kRecoil, kHang, kOnBack, kOnFace;
};

// Weighted by a swing from -1 to 1, so the legs pass each other: at 0.5 the right one is 21
// degrees back and the left 21 forward.
const SoldierPose::Stance SoldierPose::Stance::kStep{.armsAcross = 7, .rightLeg = 42, .leftLeg = -42};
const SoldierPose::Stance SoldierPose::Stance::kBounce{.height = -0.11f};
const SoldierPose::Stance SoldierPose::Stance::kRun{.body = 10, .arms = -10, .rightLeg = -6, .leftLeg = -6};
const SoldierPose::Stance SoldierPose::Stance::kCarry{.arms = 24, .armsAcross = -28};
const SoldierPose::Stance SoldierPose::Stance::kKneel{
    .height = -0.45f, .body = 8, .arms = -8, .rightLeg = 52, .leftLeg = -64};
const SoldierPose::Stance SoldierPose::Stance::kProne{
    .height = -0.74f, .body = 76, .arms = -76, .rightLeg = 10, .leftLeg = 8};
const SoldierPose::Stance SoldierPose::Stance::kRecoil{.body = -3, .arms = -4, .recoil = 0.14f};
const SoldierPose::Stance SoldierPose::Stance::kHang{.arms = -70, .rightLeg = -18, .leftLeg = 10};
const SoldierPose::Stance SoldierPose::Stance::kOnBack{
    .height = -0.72f, .body = -88, .arms = 60, .armsAcross = -60, .rightLeg = -14};
const SoldierPose::Stance SoldierPose::Stance::kOnFace{
    .height = -0.78f, .body = 90, .arms = -85, .armsAcross = 25, .leftLeg = 10};

namespace {

using Ids = SoldierAnimation;

constexpr float kPi = std::numbers::pi_v<float>;
constexpr float kChangesPerSecond = 5;  // of the stance

// A full change from 0 to 1 takes 0.2 seconds; a frame of 0.02 seconds moves a weight by 0.1.
void Approach(float& weight, float target) {
  weight = MoveTowards(weight, target, kChangesPerSecond * GameTime::Delta());
}

}  // namespace

void SoldierPose::Visit(Fields& fields) {
  fields("_stepsPerSecond", _stepsPerSecond);
  fields("_parachute", _parachute);
}

void SoldierPose::OnWake() {
  _animator = GetComponent<Animator>();
  const auto model = GetComponent<Model>();
  _body = model->FindPart("Body");
  _arms = model->FindPart("Arms");
  _rightLeg = model->FindPart("Leg");
  _leftLeg = model->FindPart("LegLeft");
  // Show uses all four parts without a check, so a model that lacks one gets no pose at all.
  if (!_body || !_arms || !_rightLeg || !_leftLeg) return SetEnabled(false);
  _renderer = _body->GetComponent<ObjectRenderer>();
  _bodyRest = _body->LocalPosition();
  _armsRest = _arms->LocalPosition();
}

void SoldierPose::OnEnable() {
  _phase = game::Random::Between(0.0f, 1.0f);  // so that a squad doesn't march in step
  _stride = _aim = _kneel = _lie = 0;
}

void SoldierPose::OnLateFrame() {
  const auto isDead = _animator->GetBool(Ids::kDead);
  const auto isHanging = !isDead && _animator->GetBool(Ids::kParachuting);
  if (std::exchange(_isHanging, isHanging) != isHanging) SetVisible(_parachute, isHanging);
  if (_renderer->IsEnabled()) Show(isDead ? DyingStance() : LivingStance());
}

// From 1 at the beginning of a short action down to 0 at its end.
float SoldierPose::ActionWeight(AnimationId state) const {
  // A quarter of the way through gives 0.75; another state on the layer gives 0.
  return _animator->State(Ids::kActionLayer) == state ? 1 - _animator->NormalizedTime(Ids::kActionLayer) : 0;
}

SoldierPose::Stance SoldierPose::LivingStance() {
  const auto& animator = *_animator;
  if (animator.GetBool(Ids::kParachuting)) return Stance::kHang;
  const auto speed = animator.IsEnabled() ? Clamp01(animator.GetFloat(Ids::kPosX)) : 0;
  const auto isWalking = speed > 0.05f;
  const auto isProne = !isWalking && animator.GetBool(Ids::kProne);
  const auto isLow =
      animator.GetBool(Ids::kCrouch) || animator.GetBool(Ids::kRest) || animator.GetBool(Ids::kRepairing);
  const auto recoil = animator.IsEnabled() ? ActionWeight(Ids::kFire) : 0;
  // At speed 0.5 the factor is 0.75, so 1.6 becomes 1.2 cycles per second. The phase runs on while
  // he stands, when _stride takes the swing away.
  _phase = Repeat(_phase + Lerp(0.5f, 1, speed) * _stepsPerSecond * GameTime::Delta(), 1);
  Approach(_stride, isWalking ? Lerp(0.5f, 1, speed) : 0);
  Approach(_kneel, !isWalking && !isProne && isLow ? 1 : 0);
  Approach(_lie, isProne ? 1 : 0);
  Approach(_aim, isWalking ? animator.LayerWeight(Ids::kAimLayer) : animator.GetBool(Ids::kArming) || isProne ? 1 : 0);
  // Set at once and not by Approach, so that the recoil isn't shown on a weapon still in the
  // carrying stance.
  if (recoil > 0) _aim = 1;

  const auto swing = std::sin(2 * kPi * _phase) * _stride;
  const auto reload = std::sin(kPi * ActionWeight(Ids::kReload));
  // The sine makes it rise and fall again, with the peak halfway. The factors fade it out for one
  // who kneels, lies or walks, and keep _kneel + 0.5 * flinch from passing 1.
  const auto flinch = std::sin(kPi * ActionWeight(Ids::kCover)) * (1 - _kneel) * (1 - _lie) * (1 - _stride);
  return Stance()
      .Add(Stance::kStep, swing)
      .Add(Stance::kBounce, swing * swing)
      .Add(Stance::kRun, _stride)
      .Add(Stance::kCarry, std::max(1 - _aim, reload))
      .Add(Stance::kKneel, _kneel + 0.5f * flinch)
      .Add(Stance::kProne, _lie)
      .Add(Stance::kRecoil, recoil);
}

// In the long death he sinks to his knees first.
SoldierPose::Stance SoldierPose::DyingStance() const {
  const auto death = _animator->State(Ids::kDeathLayer);
  const auto isLong = death == Ids::kDeathLong;
  const auto hasBegun = isLong || death == Ids::kDeathFront || death == Ids::kDeathBack;
  const auto time = hasBegun ? _animator->NormalizedTime(Ids::kDeathLayer) : 0;
  // The long death holds the fall back until 0.6 of the time: at 0.8, fall is 0.5 and down 0.25,
  // which leaves three quarters of the kneeling. Squaring makes the fall speed up.
  const auto fall = isLong ? InverseLerp(0.6f, 1, time) : time;
  const auto down = fall * fall;
  // Someone prone has his face down already, so even Death_back ends in kOnFace for him.
  return Stance()
      .Add(Stance::kKneel, (isLong ? SmoothStep(0, 0.3f, time) : _kneel) * (1 - down))
      .Add(Stance::kProne, _lie * (1 - down))
      .Add(death == Ids::kDeathBack && _lie == 0 ? Stance::kOnBack : Stance::kOnFace, down);
}

void SoldierPose::Show(const Stance& stance) const {
  // With kProne the height is -0.74, so the body sits at 0.26 of its rest height.
  _body->SetLocalPosition(_bodyRest + kVectorUp * (stance.height * _bodyRest.y));
  _body->SetLocalRotation(Quaternion::FromAxis(kVectorRight, stance.body));
  _arms->SetLocalPosition(_armsRest - kVectorForward * stance.recoil);
  _arms->SetLocalAngles({stance.arms, stance.armsAcross, 0});
  _rightLeg->SetLocalRotation(Quaternion::FromAxis(kVectorRight, stance.rightLeg));
  _leftLeg->SetLocalRotation(Quaternion::FromAxis(kVectorRight, stance.leftLeg));
}

}  // namespace game::views
