#include "battle/views/soldier_pose.h"

#include <numbers>

#include "battle/views/view_helpers.h"
#include "platform/core/random.h"
#include "platform/world/mesh_renderer.h"
#include "platform/world/model.h"

namespace game::views {
namespace {

using Ids = SoldierAnimation;

constexpr float kPi = std::numbers::pi_v<float>;
constexpr float kChangesPerSecond = 5;  // of the stance

void Approach(float& weight, float target) { weight = MoveTowards(weight, target, kChangesPerSecond * GameTime::Delta()); }

}  // namespace

void SoldierPose::Visit(Fields& fields) {
  fields("_stepsPerSecond", _stepsPerSecond);
  fields("_parachute", _parachute);
}

void SoldierPose::OnWake() {
  _animator = GetComponent<Animator>();
  _model = GetComponent<Model>();
}

void SoldierPose::OnEnable() {
  _phase = Random::Between(0.0f, 1.0f);  // so that a squad doesn't march in step
  _stride = _aim = _kneel = _lie = 0;
}

// From 1 at the beginning of a short action down to 0 at its end.
float SoldierPose::ActionWeight(AnimationId state) const {
  return _animator->State(Ids::kActionLayer) == state ? 1 - _animator->NormalizedTime(Ids::kActionLayer) : 0;
}

void SoldierPose::OnLateFrame() {
  const auto& animator = *_animator;
  const auto isFloating = animator.GetBool(Ids::kParachuting) && !animator.GetBool(Ids::kDead);
  SetShown(_parachute, isFloating);
  if (_model->Renderers().empty() || !_model->Renderers().front()->IsEnabled()) return;
  if (animator.GetBool(Ids::kDead)) return ShowDeath(animator.State(Ids::kDeathLayer));

  const auto speed = animator.IsEnabled() ? animator.GetFloat(Ids::kPosX) : 0;
  const auto isWalking = speed > 0.05f;
  const auto isProne = !isWalking && animator.GetBool(Ids::kProne);
  const auto isLow = animator.GetBool(Ids::kCrouch) || animator.GetBool(Ids::kRest) || animator.GetBool(Ids::kRepairing);
  const auto recoil = ActionWeight(Ids::kFire);
  _phase = Repeat(_phase + Lerp(0.5f, 1, speed) * _stepsPerSecond * GameTime::Delta(), 1);
  Approach(_stride, isWalking ? Lerp(0.5f, 1, Clamp01(speed)) : 0);
  Approach(_kneel, !isWalking && isLow ? 1 : 0);
  Approach(_lie, isProne ? 1 : 0);
  Approach(_aim, isWalking ? animator.LayerWeight(Ids::kAimLayer) : animator.GetBool(Ids::kArming) || isProne ? 1 : 0);
  if (recoil > 0) _aim = 1;

  const auto reload = std::sin(kPi * ActionWeight(Ids::kReload));
  const auto flinch = std::sin(kPi * ActionWeight(Ids::kCover)) * (1 - _kneel) * (1 - _lie) * (1 - _stride);
  _model->Pose({{"Step", std::sin(2 * kPi * _phase) * _stride},
                {"Carry", isFloating ? 0 : std::max(1 - _aim, reload)},
                {"Kneel", _kneel + 0.5f * flinch},
                {"Prone", _lie},
                {"Recoil", recoil},
                {"Parachute", isFloating ? 1.0f : 0}});
}

void SoldierPose::ShowDeath(AnimationId death) {
  const auto time = _animator->NormalizedTime(Ids::kDeathLayer);
  // In the long death he sinks to his knees first.
  const auto fall = death == Ids::kDeathLong ? InverseLerp(0.6f, 1, time) : time;
  const auto down = fall * fall;
  const auto kneel = death == Ids::kDeathLong ? SmoothStep(0, 0.3f, time) : _kneel;
  _model->Pose({{"Kneel", kneel * (1 - down)},
                {"Prone", _lie * (1 - down)},
                {death == Ids::kDeathBack && _lie == 0 ? "Fall" : "FallForward", down}});
}

}  // namespace game::views
