// Small components for the models of weapons and their crews.
#pragma once

#include "battle/views/weapon_view.h"
#include "platform/animation/animator.h"
#include "platform/animation/curve.h"

namespace game {
class ObjectRenderer;
}

namespace game::views {

class UnitView;

// Poses a gunner figure by the turret's yaw: its aiming state is sampled from -50 to 50 degrees.
class KubelWagenShooter final : public BaseWeaponViewDepender {
 public:
  void UpdateView(float angle) override;

  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;

 private:
  Ref<Animator> _animator;
  bool _enableAnimOnStart = false;
};

// Leaves a mortar standing on the ground while its soldier kneels, and gives it back to him when he gets up or moves.
class Grw34TransformHelper final : public Component, public IAnimationListener {
 public:
  void VisitAnimation(AnimationEvents& events) override;
  void Visit(Fields& fields) override;

 protected:
  void OnFrame() override;

 private:
  void MoveToOrigin();
  void MoveToTemp();

  Ref<Transform> _target;
  Ref<Transform> _originalParent;
  Ref<Transform> _tempParent;
  Ref<UnitView> _unitView;
  Vector3 _scale{1, 1, 1};  // under the original parent
  bool _isInOrigin = false;
};

// Fades the renderer beside it out along a curve, once each time it is enabled.
class VFX_FadeObject final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  void OnFrame() override;

 private:
  AnimationCurve _fadeIntensity;

  Ref<ObjectRenderer> _renderer;
  float _currentTime = 0;
};

}  // namespace game::views
