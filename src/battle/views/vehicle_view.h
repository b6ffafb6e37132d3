// The views of vehicles: running gear, engine, soot and the burning wreck. Weapon views turn the turrets.
#pragma once

#include <vector>

#include "battle/views/tracks.h"
#include "battle/views/unit_view.h"

namespace game {
class Animator;
class VehicleEngineAudioComponent;
}  // namespace game
namespace game::effects {
class Smoke;
class VehicleFire;
class VFXContainer;
}  // namespace game::effects

namespace game::views {

class CarrierAnimationDisplayer;
class TankAnimationController;

// Is told a vehicle's speed, as a part of its greatest, in each frame in which the vehicle is seen.
class BaseVehicleViewDepender : public Component {
 public:
  virtual void UpdateView(float speedPercent) = 0;
};

// Switches a driver figure between the states "Idle" and "Drive".
class KubelWagenDriver final : public BaseVehicleViewDepender {
 public:
  void UpdateView(float speedPercent) override;

  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;

 private:
  Ref<Animator> _animator;
  bool _isDrive = false;
};

// The parts of a vehicle's model for its view, whether that is the view's own or a skin.
struct VehicleParts {
  Tracks tracks;
  Ref<effects::VehicleFire> fire;
  std::vector<Ref<GameObject>> hideOnDeath;

  void Visit(Fields& fields);
};

class VehicleSkin : public UnitSkin {
 public:
  VehicleParts Parts;

  void Visit(Fields& fields) override;
};

class TankSkin final : public VehicleSkin {
 public:
  Ref<TankAnimationController> Animator;

  void Visit(Fields& fields) override;
};

class VehicleView : public UnitView {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnFrame() override;
  void OnDisable() override;
  void OnEntityRefInstantiated(Session& game) override;
  void OnEntityRefDestroyed(Session& game) override;
  void UpdateInternal(const Frame& frame, bool isVisible) override;
  void OnDamage(int damage) override;
  void OnHeal() override;
  void DeathFX(simulation::DamageType damageType, const Vector3& damageSourcePosition) override;
  void ApplySkin(Ref<UnitSkin> skin) override;

 private:
  VehicleParts& Parts() { return _currentVehicleSkin ? _currentVehicleSkin->Parts : _ownParts; }
  Drive ReadDrive(const Frame& frame) const;
  void UpdateEngine(bool isRunning, const Drive& drive);
  void UpdateTexture();
  void UpdateVisual();

  VehicleParts _ownParts;
  Ref<effects::Smoke> _smokeReference;
  std::vector<Ref<Transform>> _smokePoints;
  Ref<effects::VFXContainer> _deathVfx;
  Ref<VehicleEngineAudioComponent> _engineAudio;
  std::vector<Ref<BaseVehicleViewDepender>> _viewDependers;

  Ref<VehicleSkin> _currentVehicleSkin;
  std::vector<Ref<effects::Smoke>> _smokes;
  Drive _drive;
};

// A vehicle with an animator, which may also deploy or carry squads.
class TankView final : public VehicleView {
 public:
  Ref<TankAnimationController> AnimatorController() const { return _tankSkin ? _tankSkin->Animator : _animator; }

  void Visit(Fields& fields) override;

 protected:
  void OnEntityRefInstantiated(Session& game) override;
  void OnEntityRefDestroyed(Session& game) override;
  void UpdateInternal(const Frame& frame, bool isVisible) override;
  void DeathFX(simulation::DamageType damageType, const Vector3& damageSourcePosition) override;
  void ApplySkin(Ref<UnitSkin> skin) override;

 private:
  Ref<TankAnimationController> _animator;
  Ref<CarrierAnimationDisplayer> _carrierAnimationDisplayer;

  Ref<TankSkin> _tankSkin;
};

}  // namespace game::views
