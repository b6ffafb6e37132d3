// The view of one soldier or vehicle. The view updater moves it; it adds everything else.
#pragma once

#include <string>
#include <vector>

#include "battle/views/corpse.h"
#include "battle/views/gameplay_object_view.h"
#include "battle/views/heal_glow.h"
#include "simulation/combat/events.h"
#include "simulation/movement/movable.h"
#include "simulation/skills/events.h"
#include "simulation/squads/delayed_appearing.h"
#include "simulation/squads/events.h"
#include "simulation/squads/unit_type.h"

namespace game {
class BoxCollider;
class DeathAudioComponent;
class MeshRenderer;
}  // namespace game
namespace game::sound {
enum class Voice : std::int32_t;
}

namespace game::views {

class BlitzkriegEffect;
class BuffDisplayComponent;
class RenderDetectedView;
class SelectView;
class SkinApplierComponent;
class SkinMaterialApplierComponent;
class SquadView;
class UnitFireRange;
class WeaponView;

// Slot i belongs to the i-th weapon of the unit.
using UnitWeaponSlotHolder = std::vector<Ref<WeaponView>>;

// Stands on the root of a model skin, whose parts then replace those of the view.
class UnitSkin : public Component {
 public:
  Ref<GameObject> Model() const { return _model; }
  const UnitWeaponSlotHolder& WeaponSlotsHolder() const { return _weaponSlotsHolder; }

  void Visit(Fields& fields) override;

 private:
  Ref<GameObject> _model;
  UnitWeaponSlotHolder _weaponSlotsHolder;
};

class UnitView : public GameplayObjectView, public IPooledView, public IVoicePackageProvider {
 public:
  Event<> SkinChanged;  // after a model skin was put on

  Ref<SquadView> TryGetSquad() const;  // null while the squad has no view
  simulation::UnitType UnitType() const;
  Ref<GameObject> Model() const;
  const UnitWeaponSlotHolder& WeaponSlotsHolder() const;
  const std::vector<Ref<MeshRenderer>>& RenderersList() const { return _renderers; }
  Ref<sound::VoicePackage> VoicePackage() const final { return _voicePackage; }

  bool IsAlive() const final { return Game() && !_isDead && simulation::IsAlive(_damageable); }
  float GetHealthPercentage() const final;
  std::string GetHealthStringValue() const final;
  bool IsVisibleOnMap() const final { return Game() && _isDetected && !_isHiddenByCover; }
  bool IsDetected() const { return _isDetected; }  // also inside a cover that hides it
  bool IsMoving() const { return _movable.stats.IsMoving(); }
  bool IsArming() const;
  bool IsShadowReloading() const;
  bool IsRetreating() const { return _isRetreat; }
  bool IsRepairer() const { return _isRepairer; }
  bool IsDeployedOrDeploying() const { return _isDeployedOrDeploying; }
  bool IsDelayedAppearing() const { return _isDelayedAppearing; }
  simulation::DelayedAppearingState DelayedAppearingState() const { return _delayedAppearingState; }
  const simulation::Movable& Movable() const { return _movable; }  // as of the last tick

  Ref<SelectView> GetSelectView() const { return _selectView; }
  bool TrySelect(bool freshSelection) final;
  bool TryDeselect() final;
  // Only the local player's living units speak, one at a time; for the others the answer is false.
  bool PlayVoice(sound::Voice voice) const;

  void Visit(Fields& fields) override;

 protected:
  UnitView() : GameplayObjectView(Disposal::Manual) {}

  void OnWake() override;
  void OnEntityRefInstantiated(Session& game) override;
  void OnEntityRefDestroyed(Session& game) override;
  void OnBattleStateTick(Session& game, const Frame& frame) final;

  virtual void UpdateInternal(const Frame& /*frame*/, bool /*isVisible*/) {}
  virtual void OnDamage(int damage);
  virtual void OnHeal();
  // Repairing and casting the squad's skill look the same.
  virtual void OnWorking(bool /*isWorking*/) {}
  virtual void DeathFX(simulation::DamageType /*damageType*/, const Vector3& /*damageSourcePosition*/) {}
  virtual void ApplySkin(Ref<UnitSkin> /*skin*/) {}

  bool IsDead() const { return _isDead; }
  bool IsDrawn() const;

 private:
  void Listen(const Frame& frame);
  void ReadState();
  bool IsInCover(const Frame& frame) const;
  bool IsBeingHealed() const;
  void ReadHiddenByCover(const Frame& frame);
  void ShowHeal(const Frame& frame);
  void InitializeRings(const Frame& frame);
  void UpdateRange(const Frame& frame);
  void UpdateRadiusVisibility(const Frame& frame);
  void InitializeWeapons();
  void DeinitializeWeapons();
  void RefreshRenderers();
  void RequestSkin();
  void SkinAppliedHandler(const std::string& key, Ref<GameObject> skin);
  void Die(simulation::DamageType damageType, const Vector3& damageSourcePosition);

  void OnDamageSim(const simulation::EventOnDamage& event);
  void OnHealSim(const simulation::EventOnHeal& /*event*/) { _wasHealed = true; }
  void OnDeathSim(const simulation::EventOnUnitDeath& event);
  void OnDisbandSim(const simulation::EventOnUnitDisband& event);
  void OnSquadCoverIn(const simulation::EventOnSquadCoverIn& event);
  void OnSquadCoverOut(const simulation::EventOnSquadCoverOut& event);
  void OnUnitSelfExploded(const simulation::EventSelfExploded& event);
  void OnWeaponsChanged(const simulation::EventOnDamagerWeaponsChanged& event);
  void OnRepairing(const simulation::EventOnRepairBuff& /*event*/) { OnWorking(true); }
  void OnRepairFinish(const simulation::EventOnRepairFinish& /*event*/) { OnWorking(false); }
  void OnSkillCastStarted(const simulation::EventDelayedSpawnSkillStarted& /*event*/) { OnWorking(true); }
  void OnSkillCastFinished(const simulation::EventDelayedSpawnSkillFinished& /*event*/) { OnWorking(false); }

  Ref<GameObject> _model;
  UnitWeaponSlotHolder _weaponSlotsHolder;
  Ref<sound::VoicePackage> _voicePackage;
  Ref<DeathAudioComponent> _deathAudio;
  Ref<UnitFireRange> _unitFireRange;
  Ref<UnitFireRange> _skillRange;
  Ref<BlitzkriegEffect> _blitzkriegEffect;
  Ref<BuffDisplayComponent> _buffDisplay;

  Ref<SelectView> _selectView;
  Ref<RenderDetectedView> _renderDetectedView;
  Ref<SkinApplierComponent> _skinApplier;
  Ref<SkinMaterialApplierComponent> _skinMaterialApplier;
  Ref<BoxCollider> _tapCollider;
  Ref<UnitSkin> _currentSkin;
  std::vector<Ref<MeshRenderer>> _renderers;
  HealGlow _healGlow;

  EntityRef _squadRef;
  simulation::Damageable _damageable;
  simulation::Movable _movable;
  simulation::DelayedAppearingState _delayedAppearingState = simulation::DelayedAppearingState::Landing;
  bool _wasHealed = false;  // since the last update: whole armies are healed in every tick
  bool _isDead = false;
  bool _isDetected = false;
  bool _isHiddenByCover = false;
  bool _isRetreat = false;
  bool _isRepairer = false;
  bool _isDeployedOrDeploying = false;
  bool _isDelayedAppearing = false;
};

// A unit without animations or a death effect, such as a practice target.
class DummyUnitView final : public UnitView {};

}  // namespace game::views
