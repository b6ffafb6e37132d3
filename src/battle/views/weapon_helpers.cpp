/*
 * Three independent components that drive a model from outside state: a gunner's pose from the
 * turret's yaw, a mortar's parent from animation events and movement, and a renderer's fade from a
 * curve.
 */
#include "battle/views/weapon_helpers.h"

#include "battle/views/unit_view.h"
#include "battle/views/view_helpers.h"
#include "platform/tasks/frame_loop.h"
#include "platform/world/object_renderer.h"

namespace game::views {

void KubelWagenShooter::Visit(Fields& fields) {
  fields("_animator", _animator);
  fields("_enableAnimOnStart", _enableAnimOnStart);
}

void KubelWagenShooter::OnEnable() {
  if (_enableAnimOnStart) _animator->SetTrigger("Aiming");
}

void KubelWagenShooter::UpdateView(float angle) {
  // Angles above 180 become negative, so 350 is -10 and samples the state at 0.4, while 90 would
  // give 1.4 and is clamped to 1.
  _animator->Play("Kubelwagen_gun_aiming", Clamp01((angle > 180 ? angle - 360 : angle) / 100 + 0.5f));
  // A step of no time applies the sampled pose at once.
  _animator->Update(0);
}

void Grw34TransformHelper::Visit(Fields& fields) {
  fields("target", _target);
  fields("originalParent", _originalParent);
  fields("tempParent", _tempParent);
  fields("unitView", _unitView);
}

void Grw34TransformHelper::VisitAnimation(AnimationEvents& events) {
  events("OnStand2CrouchStarted", [this] { MoveToOrigin(); });
  events("OnStand2CrouchFinished", [this] { MoveToTemp(); });
  events("OnCrouch2StandStarted", [this] { MoveToOrigin(); });
  events("OnCrouchAimingStarted", [this] { MoveToTemp(); });
}

void Grw34TransformHelper::OnFrame() {
  const auto* const movable = _unitView ? _unitView->Read<simulation::Movable>() : nullptr;
  // Covers a unit that moves off without the animation events that would return the mortar.
  if (movable && std::abs(ToFloat(movable->stats.movement.moveSpeed)) >= 0.1f) MoveToOrigin();
}

void Grw34TransformHelper::MoveToOrigin() {
  // The flag makes repeated calls harmless, as OnFrame makes one in each frame of movement.
  if (std::exchange(_isInOrigin, true) || !_target) return;
  _target->SetParent(_originalParent, Placement::Local);
  _target->SetLocalPosition({});
  _target->SetLocalRotation({});
  _target->SetLocalScale(_scale);
}

void Grw34TransformHelper::MoveToTemp() {
  if (!std::exchange(_isInOrigin, false) || !_target) return;
  // Must be read before the parent changes, because MoveToOrigin restores this scale under the
  // original parent.
  _scale = _target->LocalScale();
  _target->SetParent(_tempParent);
}

void VFX_FadeObject::Visit(Fields& fields) { fields("_fadeIntensity", _fadeIntensity); }

void VFX_FadeObject::OnEnable() {
  _renderer = GetComponent<ObjectRenderer>();
  _currentTime = 0;
}

void VFX_FadeObject::OnFrame() {
  if (!_renderer || _currentTime > _fadeIntensity.Duration()) return;
  _renderer->Properties.Set(properties::kFade, 1 - _fadeIntensity.Evaluate(_currentTime));
  _currentTime += GameTime::Delta();
}

}  // namespace game::views
