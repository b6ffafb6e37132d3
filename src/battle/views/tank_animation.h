// Animations of a vehicle beside its running gear: recoil, the wreck's turret, deployment, the carrier's call.
#pragma once

#include <vector>

#include "battle/views/entity_events.h"
#include "platform/scene/math.h"
#include "platform/tasks/task.h"
#include "simulation/squads/events.h"

namespace game {
class Animator;
class PoolGameObject;
}  // namespace game

namespace game::views {

class TankView;

// Tells a vehicle's animator what the vehicle does.
class TankAnimationController final : public Component {
 public:
  float Speed = 0;        // from -1 to 1
  float Orientation = 0;  // the turret's yaw at the last shot

  Ref<game::Animator> Animator() const { return _animator; }
  void ResetTurret();  // undoes a wreck's pose
  void TriggerDeath(simulation::DamageType damageType);
  void PlayShot();

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override;
  void OnFrame() override;

 private:
  enum class Platform : std::uint8_t { PC, Mobile };
  // An animator that takes the usual one's place on one platform.
  struct PlatformAnimator {
    Platform platform{};
    Ref<game::Animator> controller;

    bool IsRelevant() const;
    void Visit(Fields& fields);
  };

  Task<> EndShotLater();

  Ref<game::Animator> _animator;
  Ref<Transform> _turret;
  std::vector<PlatformAnimator> _platformAnimators;

  float _turretRotation = 0;
};

// Moves a vehicle's model by what its animator says: the hull leans and rocks, the barrel recoils, the wreck sags.
class VehiclePose final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override;
  void OnLateFrame() override;

 private:
  Ref<Transform> _barrel;
  Ref<Transform> _turret;
  float _recoil = 0.6f;      // metres
  float _rocking = 2.5f;     // degrees, at a shot
  float _deployedDrop = 0;   // metres by which it settles when it is deployed
  Ref<Transform> _deployed;  // grows to its size when it is deployed

  Ref<Animator> _animator;
  Vector3 _barrelRest, _turretRest;
  float _speed = 0;  // follows the real one slowly; the hull leans by the difference
  float _deployment = 0;
  float _wreck = 0;
};

// Keeps the animator's "Mode" in step with the unit's deployment.
class DeploymentModeDisplayComponent final : public Component {
 public:
  void SetAnimator(Ref<Animator> animator) { _animator = animator; }

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void OnEntityInstantiated(Session& game);
  void OnEntityDestroyed(Session& /*game*/) { _events.Clear(); }
  void OnSwitchStarted(const simulation::EventUnitDeploymentModeSwitchStarted& event);
  void OnSwitchFinished(const simulation::EventUnitDeploymentModeSwitchFinished& event);
  void UpdateAnimator();
  void SetMode(int mode, bool immediately);

  Ref<Animator> _animator;
  Ref<TankView> _unitView;
  EntityEvents _events{this};
};

// Shows a marker at a carrier for a moment when it calls squads in.
class CarrierAnimationDisplayer final : public Component {
 public:
  void Initialize(EntityRef squad);
  void Uninitialize();

  void Visit(Fields& fields) override;

 private:
  void ShowAnimation(const simulation::EventOnGatherIntoCarrierCalled& event);
  Task<> HideLater();

  Vector3 _offset;
  Vector3 _scale{1, 1, 1};
  Ref<PoolGameObject> _selectionProto;
  float _durationSeconds = 1;

  EntityEvents _events{this};
  Ref<PoolGameObject> _marker;
  int _calls = 0;
};

}  // namespace game::views
