// The view of a headquarters, a watchtower or a pillbox, from its scaffolding to its destruction.
#pragma once

#include <optional>
#include <string>

#include "battle/views/gameplay_object_view.h"
#include "battle/views/heal_glow.h"
#include "battle/views/sim_helpers.h"
#include "simulation/combat/events.h"

namespace game {
class BuildingAudioComposition;
}
namespace game::effects {
class PlayableParticlesVFX;
}
namespace game::simulation {
struct Recruiter;
}

namespace game::views {

class BuffDisplayComponent;
class CommandCenterDestructionPlayer;
class RenderDetectedView;
class ScaffoldingPoolObject;
class SelectView;
class UnitFireRange;
class WeaponOwnerView;

// Instances are pooled and serve one entity after another, so a field that describes the current
// entity has to be reset or overwritten when the next one is bound.
class BuildingView final : public GameplayObjectView, public IPooledView {
 public:
  // With manual disposal the view itself decides when to go back to the pool, which it does a
  // moment after its entity is destroyed.
  BuildingView() : GameplayObjectView(Disposal::Manual) {}

  // Returns the data of the building that stands there now, or null before the first entity.
  const simulation::BuildingData* BuildingData() const { return _buildingData; }

  bool IsAlive() const override;
  float GetHealthPercentage() const override;
  std::string GetHealthStringValue() const override;
  // Tells whether the local player has the building detected. BuildingSpotView relies on it to
  // keep a hidden building's site looking empty.
  bool IsVisibleOnMap() const override { return _isDetected; }
  bool IsBuilt() const { return _isBuilt; }
  // The pointer to the new data doubles as the state flag, so setting or clearing it starts or
  // ends the reconstruction for all calculations.
  bool IsReconstructing() const { return _newBuildingData != nullptr; }
  bool HasConstructionCancelCooldown() const { return _hasConstructionCancellationCooldown; }
  bool IsReconstructionAvailable() const;
  float BuildProgress() const;  // from 0 to 1
  // Gives 0 while the level is unknown. The first level found is cached, so a later change of the
  // card's level does not show.
  int GetLevel(const Frame& frame) const;
  int GetNation() const;
  float GetResourcePerSec(const Frame& frame, PriceResource type) const;  // rounded up
  bool IsUnitCreator(const Frame& frame) const;
  const simulation::Recruiter& GetRecruiter(const Frame& frame) const;  // raises an error when it has none

  // One building is selected at most. Both answer whether anything has changed.
  bool TrySelect(bool freshSelection) override;
  bool TryDeselect() override;
  Ref<SelectView> GetSelectView() const { return _selectView; }
  // Switches the weapons' range and, where there is a radius, the heal range.
  void SetActiveFireRangeView(bool isActive);
  // Has to be called again when the building's data changes, since the radius is not followed by
  // the tick.
  void InitRange(const Frame& frame);

  // For the defeated headquarters at the end of a battle.
  void ShowDestructionAppearance(bool withRockets);

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEntityRefInstantiated(Session& game) override;
  void OnEntityRefDestroyed(Session& game) override;
  void OnBattleStateTick(Session& game, const Frame& frame) override;

 private:
  // True only between a successful InitializeBuilding and the destruction of the entity, because
  // the destroyed flag is added to the status.
  bool IsInitialized() const { return _status == ManualDestroyEntityStatus::Initialized; }
  bool IsHeadquarters() const;
  // The time that the current construction or reconstruction takes in full; it needs the building
  // data while the building is unbuilt.
  float GetBuildingMaxTime() const;

  void InitializeBuilding();
  Ref<GameObject> SpawnModel(const simulation::BuildingData& data);
  void Raise(Ref<GameObject> model) const;
  void Customize();
  void InitializeWeapons();
  void ShowBuildingProgress();
  void ShowReconstruction(lockstep::AssetRef<simulation::BuildingData> newData, std::optional<float> timeLeft = {});
  void CompleteScaffolding();
  void CompleteBuildingProcess(bool isCancelled);
  void DestroyModels();

  void OnCreated(const simulation::EventOnBuildingCreated& /*event*/) { InitializeBuilding(); }
  void OnBuilt(const simulation::EventOnBuildingBuilt& event);
  void OnDeath(const simulation::EventOnBuildingDestroy& event);
  void OnReconstructionStarted(const simulation::EventOnBuildingReconstructionStarted& event);
  void OnReconstructionCanceled(const simulation::EventOnBuildingReconstructionCanceled& event);
  void OnReconstructionFinished(const simulation::EventOnBuildingReconstructionFinished& event);
  void OnHeal(const simulation::EventOnHeal& event);

  Ref<effects::PlayableParticlesVFX> _deathVfx;
  Ref<ScaffoldingPoolObject> _scaffolding;
  Vector3 _scaffoldingScale{1, 1, 1};
  Vector3 _scaffoldingLocalOffset;
  Quaternion _scaffoldingRotation;
  float _raiseDepth = 8;  // how far below the ground its model begins
  Ref<UnitFireRange> _rangeDisplay;
  Ref<CommandCenterDestructionPlayer> _destructionPlayer;
  Ref<BuffDisplayComponent> _buffDisplay;
  Ref<BuildingAudioComposition> _audio;

  Ref<SelectView> _selectView;
  Ref<RenderDetectedView> _renderDetectedView;
  Ref<WeaponOwnerView> _weaponOwnerView;
  // Null when no model is set for the building's id.
  Ref<GameObject> _currentModel;
  Ref<GameObject> _tempNewModel;  // of what it is becoming
  // Handed back through CompleteScaffolding, which also clears the field.
  Ref<ScaffoldingPoolObject> _scaffoldingInstance;
  HealGlow _healGlow;

  // Kept after the entity is destroyed, until the next one is initialized.
  const simulation::BuildingData* _buildingData = nullptr;
  const simulation::BuildingData* _newBuildingData = nullptr;
  // A copy of the last state read, from which health and IsAlive are answered.
  simulation::Damageable _damageable;
  ManualDestroyEntityStatus _status = ManualDestroyEntityStatus::None;
  // In the same unit as GetBuildingMaxTime. It counts down, so progress is 1 minus its share of
  // the maximum.
  float _buildingTimeLeft = 0;
  // Zero stands for not looked up yet. It is mutable so that the const GetLevel can fill it.
  mutable int _buildingLevel = 0;
  // The side used for the last painting, not necessarily the present one.
  bool _isPaintedAsOwn = false;
  // Also decides whether heal and death effects are shown.
  bool _isDetected = false;
  bool _isBuilt = false;
  bool _hasConstructionCancellationCooldown = false;
};

}  // namespace game::views
