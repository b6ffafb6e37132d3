// Moves a soldier's model by what his animator says: he walks, aims, kneels, floats down and falls.
#pragma once

#include "platform/animation/animator.h"

namespace game {
class ObjectRenderer;
}

namespace game::views {

// The parameters, triggers and layers of a soldier's animator.
struct SoldierAnimation {
  static constexpr AnimationId kPosX = "PosX", kPosY = "PosY", kTurning = "Turning";
  static constexpr AnimationId kArming = "Arming", kHalfSquat = "Half_squat", kCrouch = "Crouch", kProne = "Prone";
  static constexpr AnimationId kRest = "Rest", kRepairing = "Repairing";
  static constexpr AnimationId kFire = "Fire", kReload = "Reload", kCover = "Cover";
  static constexpr AnimationId kDead = "Dead", kDeath = "Death", kDamageType = "DamageType";
  static constexpr AnimationId kDeathFront = "Death_front", kDeathBack = "Death_back", kDeathLong = "Death_long";
  static constexpr AnimationId kParachuting = "Parachuting", kAppearingState = "AppearingState";
  static constexpr AnimationId kAimLayer = "Aim Layer", kActionLayer = "Action", kDeathLayer = "Dying";
};

// Stands beside the animator, on the model.
class SoldierPose final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override;
  void OnLateFrame() override;

 private:
  struct Stance;

  float ActionWeight(AnimationId state) const;
  Stance LivingStance();
  Stance DyingStance() const;
  void Show(const Stance& stance) const;

  float _stepsPerSecond = 1.6f;  // double steps, at full speed
  Ref<GameObject> _parachute;

  Ref<Animator> _animator;
  Ref<ObjectRenderer> _renderer;
  Ref<Transform> _body, _arms, _rightLeg, _leftLeg;
  Vector3 _bodyRest, _armsRest;
  bool _isHanging = false;
  float _phase = 0;
  float _stride = 0;
  float _aim = 0;
  float _kneel = 0;
  float _lie = 0;
};

}  // namespace game::views
