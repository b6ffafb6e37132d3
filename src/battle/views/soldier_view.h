// The view of one soldier. It tells his animator what he is doing; SoldierPose moves the model by that.
#pragma once

#include "battle/views/ignition_holder.h"
#include "battle/views/unit_view.h"
#include "simulation/flow/events.h"
#include "simulation/squads/human_animator.h"

namespace game {
class Animator;
class InfantryAudioComposition;
class RigidBody;
}  // namespace game

namespace game::views {

// Fades the animator's aim layer in while a soldier walks and has a target.
class AimAnimationLayerSwitcher final : public Component {
 public:
  void Initialize(EntityRef entity);
  void Deinitialize();

  void Visit(Fields& fields) override;

 private:
  void OnUpdateView(Session& game);

  Ref<Animator> _animator;
  float _layerChangeTime = 0.2f;

  EntityEvents _events{this};
  EntityRef _entityRef;
  float _weight = 0;
};

// The parts of a soldier's model for his view, whether that is the view's own or a skin.
struct SoldierParts {
  Ref<Animator> animator;
  Ref<GameObject> hammer;  // in his hands while he repairs
  Ref<effects::Ignition> flame;
  Ref<Transform> body;  // where an explosion pushes him
  Ref<AimAnimationLayerSwitcher> aimSwitcher;

  void Visit(Fields& fields);
};

class SoldierSkin final : public UnitSkin {
 public:
  SoldierParts Parts;

  void Visit(Fields& fields) override;
};

class SoldierView final : public UnitView {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnEntityRefInstantiated(Session& game) override;
  void OnEntityRefDestroyed(Session& game) override;
  void UpdateInternal(const Frame& frame, bool isVisible) override;
  void OnDamage(int damage) override;
  void OnHeal() override;
  void OnWorking(bool isWorking) override;
  void DeathFX(simulation::DamageType damageType, const Vector3& damageSourcePosition) override;
  void ApplySkin(Ref<UnitSkin> skin) override;
  void OnDisable() override { _flame.Release(); }

 private:
  const SoldierParts& Parts() const { return _soldierSkin ? _soldierSkin->Parts : _ownParts; }
  void ListenToWeapons(const Frame& frame);
  void UpdateVisual();
  void ShowHammer(bool isShown);
  void TrySetParachuting(Animator& animator) const;
  void UpdateTurning(Animator& animator);
  void UpdateWalk(Animator& animator, const Frame& frame) const;
  void FallAcrossTheScreen();
  void AnimateDeath(simulation::DamageType damageType);
  void PushAwayFrom(const Vector3& source);
  Task<> EndPushLater(Ref<RigidBody> body);

  void OnWeaponFirePrepare(const simulation::EventOnWeaponFirePrepare& event);
  void OnWeaponFire(const simulation::EventOnWeaponFire& event);
  void OnWeaponReloadStart(const simulation::EventOnWeaponReloadStart& event);
  void OnIgnition(const simulation::EventOnIgnition& event);
  void OnGameStateChanged(const simulation::EventOnGameStateChanged& event);

  float _rotationWalkValue = 0.475f;  // how much he steps while he turns fast
  float _rotationTolerance = 55;      // degrees a second from which a turn is fast
  float _restHealth = 0.75f;
  float _coverChance = 0.35f;
  bool _grwAnimation = false;   // his shot begins when the weapon prepares it, and he isn't seen reloading
  bool _rpzbAnimation = false;  // he isn't seen reloading
  Ref<GameObject> _weaponSceneObject;
  Ref<InfantryAudioComposition> _audio;
  float _bodyFXMass = 1;
  float _fxForceMultiplier = 7;
  SoldierParts _ownParts;

  Ref<SoldierSkin> _soldierSkin;
  IgnitionHolder _flame;
  simulation::MovableShape _shape = simulation::MovableShape::Stand;
  float _modelRotation = 0;
  bool _isRest = false;
  bool _parachutes = false;  // his animator can show it
};

}  // namespace game::views
