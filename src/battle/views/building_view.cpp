/*
 * Shows one simulated building through construction, standing, reconstruction into another
 * building, healing and destruction. Binding an entity subscribes to its events and tries
 * InitializeBuilding, which copies the simulation state, spawns the model and registers with the
 * HUD; until that succeeds the tick does nothing. Afterwards the tick refreshes health, detection
 * and remaining time, while events start, finish or cancel the model changes. Progress is derived
 * from the remaining time and the current maximum, so _isBuilt and _newBuildingData must be set
 * before a model is raised. Selection is shared by all buildings through one static reference.
 */
#include "battle/views/building_view.h"

#include <algorithm>
#include <cmath>

#include "battle/contracts/battle_hud.h"
#include "battle/effects/heal_vfx.h"
#include "battle/views/buff_display.h"
#include "battle/views/construction_visuals.h"
#include "battle/views/render_detected_view.h"
#include "battle/views/select_view.h"
#include "battle/views/team_materials.h"
#include "battle/views/unit_fire_range.h"
#include "battle/views/view_helpers.h"
#include "battle/views/view_templates.h"
#include "battle/views/weapon_view.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/scene_extensions.h"
#include "platform/scene/template.h"
#include "services/audio/entity_audio.h"
#include "simulation/buffs/buff_data.h"
#include "simulation/buildings/building.h"
#include "simulation/buildings/building_data.h"
#include "simulation/buildings/building_systems.h"
#include "simulation/economy/resource_system.h"
#include "simulation/model/runtime_config.h"
#include "simulation/model/runtime_player.h"
#include "simulation/squads/recruiter.h"
#include "telemetry/analytics/battle_analytics.h"
#include "ui/visual/visual_config.h"

namespace game::views {

using namespace simulation;

namespace {

const LoggerOf<BuildingView> s_log;

constexpr float kRaisePart = 0.8f;  // of the building time
constexpr float kReturnSeconds = 1;

// Shared by all building views. TrySelect replaces it and TryDeselect clears it, which keeps the
// selection to one building.
Ref<BuildingView> s_selectedBuilding;

void Discard(Ref<GameObject>& model) {
  if (!model) return;
  model->SetActive(false);
  // The exchange clears the caller's field before the object goes, so discarding the same field
  // twice is harmless.
  Destroy(std::exchange(model, nullptr));
}

}  // namespace

void BuildingView::Visit(Fields& fields) {
  GameplayObjectView::Visit(fields);
  fields("deathVfx", _deathVfx);
  fields("_scaffolding", _scaffolding);
  fields("_scaffoldingScale", _scaffoldingScale);
  fields("_scaffoldingLocalOffset", _scaffoldingLocalOffset);
  fields("_scaffoldingRotation", _scaffoldingRotation);
  fields("_raiseDepth", _raiseDepth);
  fields("_rangeDisplay", _rangeDisplay);
  fields("_destructionPlayer", _destructionPlayer);
  fields("_buffDisplay", _buffDisplay);
  fields("_audio", _audio);
}

void BuildingView::OnWake() {
  GameplayObjectView::OnWake();
  // These two are added when missing, which is why the rest of the class uses them without a null
  // check. The weapon owner is merely looked up and may stay null.
  _selectView = FindOrAddComponent<SelectView>(this);
  _renderDetectedView = FindOrAddComponent<RenderDetectedView>(this);
  _weaponOwnerView = GetComponent<WeaponOwnerView>();
}

void BuildingView::OnEntityRefInstantiated(Session& game) {
  GameplayObjectView::OnEntityRefInstantiated(game);
  const auto building = Entity();
  _events.On<&BuildingView::OnCreated>(building);
  _events.On<&BuildingView::OnBuilt>(building);
  _events.On<&BuildingView::OnDeath>(building);
  _events.On<&BuildingView::OnReconstructionStarted>(building);
  _events.On<&BuildingView::OnReconstructionCanceled>(building);
  _events.On<&BuildingView::OnReconstructionFinished>(building);
  _events.On<&BuildingView::OnHeal>(building);
  // A pooled view still carries the state of its previous entity. The status has to be None again
  // here, or InitializeBuilding would take the new entity for one already set up.
  _status = ManualDestroyEntityStatus::None;
  _newBuildingData = nullptr;
  _hasConstructionCancellationCooldown = false;
  _isDetected = ReadHighlighted() || ReadDetected(IsOwnedByTeam());
  InitializeBuilding();
}

// Called at binding and again by the creation event, since the building's data may not be readable
// the first time. The first call that finds the data does the work, and the IsInitialized check
// turns a later one into a no-op.
void BuildingView::InitializeBuilding() {
  const auto& frame = Game()->VerifiedFrame();
  const auto* const building = Read<Building>();
  const auto* const data = building ? frame.Find(building->assetConf) : nullptr;
  if (!data || IsInitialized()) return;
  // Set before the model is raised below: BuildProgress answers 0 while the view is not
  // initialized, and a half-built building would then rise from the very bottom.
  _status = ManualDestroyEntityStatus::Initialized;
  _buildingData = data;
  _isBuilt = building->isBuilt;
  _buildingTimeLeft = ToFloat(building->buildingTimeLeft);
  if (const auto* const damageable = Read<Damageable>()) _damageable = *damageable;

  if (_destructionPlayer) _destructionPlayer->Stop();
  _currentModel = SpawnModel(*data);
  // Needs the model spawned just before, because it paints the models that the view holds at the
  // time of the call.
  Customize();
  _renderDetectedView->Init(this);
  InitializeWeapons();
  if (!_isBuilt) {
    Raise(_currentModel);
    ShowBuildingProgress();
  } else if (const auto* const reconstruction = Read<BuildingReconstructionComponent>()) {  // after a reconnect
    // The remaining time is passed on so that the new model resumes partway up instead of starting
    // over.
    ShowReconstruction(reconstruction->newBuildingDataRef, ToFloat(reconstruction->timeLeft));
  }
  InitRange(frame);
  if (_buffDisplay) _buffDisplay->Init(Entity());
  if (IsOwnedByPlayer()) _selectView->Initialize();
  _selectView->SetSelectionVisibility(true);
  if (const auto hud = battle::IBattleHud::Find()) {
    hud->AddPlate(*Game(), *this);
    if (!IsHeadquarters()) hud->AddDamageInfo(*Game(), *this);
  }
}

void BuildingView::OnEntityRefDestroyed(Session& /*game*/) {
  // IsInitialized compares for equality, so the added flag makes it false and later ticks leave
  // the view alone.
  _status = _status | ManualDestroyEntityStatus::Destroyed;
  // Clears the shared selection too, so it does not go on pointing at a view that is on its way to
  // the pool.
  TryDeselect();
  _selectView->Uninitialize();
  _renderDetectedView->Release();
  if (_weaponOwnerView) _weaponOwnerView->DeinitWeaponsViews();
  if (_audio) _audio->StopConstructionSounds();
  if (_buffDisplay) _buffDisplay->UnInit();
  CompleteScaffolding();
  DestroyModels();
  _healGlow.Release();
  // The cached level belongs to this entity's card and owner; zero makes GetLevel look it up for
  // the next one.
  _buildingLevel = 0;
  BackToPoolAfter(kReturnSeconds).Forget();
  if (const auto hud = battle::IBattleHud::Find()) {
    hud->RemovePlate(*this);
    hud->RemoveDamageInfo(*this);
  }
}

void BuildingView::OnBattleStateTick(Session& /*game*/, const Frame& frame) {
  if (!IsInitialized()) return;
  // Health is copied rather than read on demand, so the last known values remain available when
  // the component is gone.
  if (const auto* const damageable = Read<Damageable>()) _damageable = *damageable;
  _isDetected = ReadHighlighted() || ReadDetected(false);
  if (const auto* const building = Read<Building>(); building && !_isBuilt)
    _buildingTimeLeft = ToFloat(building->buildingTimeLeft);
  // The same field serves both countdowns. An unbuilt building takes its time from Building, and a
  // reconstruction under way takes it from its own component.
  if (const auto* const reconstruction = Read<BuildingReconstructionComponent>(); reconstruction && IsReconstructing())
    _buildingTimeLeft = ToFloat(reconstruction->timeLeft);
  // The glow ends when the healing stops, and also when the building drops out of sight.
  if (_healGlow.IsShown() && (!_isDetected || !HealGlow::IsHealing(frame, Entity()))) _healGlow.Release();
  if (_buffDisplay) _buffDisplay->Process(frame, _isDetected);
  _hasConstructionCancellationCooldown = Read<ConstructionCancellationCooldown>() != nullptr;
  // An ally's headquarters may appear before the local player's team is known.
  if (IsOwnedByTeam() != _isPaintedAsOwn) Customize();
}

Ref<GameObject> BuildingView::SpawnModel(const simulation::BuildingData& data) {
  auto& config = VisualConfigProvider::BuildingResourcesConfig();
  // The hash code is tried first and the data's own reference second. A missing resource or an
  // empty address gives null, which callers accept: the building then works without a model.
  auto* resource = config.TryGetResource(data.id.idHashcode);
  if (!resource) resource = config.TryGetResource(BuildingResourcesConfig::DataRef{data.Id()});
  if (!resource || resource->ModelAddress().empty()) {
    s_log.Information("Specialization model for id {0} is not set", data.id.id);
    return nullptr;
  }
  const auto original = ViewTemplates::Get<Transform>(resource->ModelAddress());
  return original ? Instantiate(original, GetTransform())->GetGameObject() : nullptr;
}

void BuildingView::Customize() {
  const auto& config = VisualConfigProvider::BuildingResourcesConfig();
  const auto* const materials = config.GetTeamMaterialConfig(static_cast<protomodel::cards::Nation>(GetNation()));
  // Remembers which side was painted. The tick compares this with the current ownership and
  // repaints both models when it changes.
  _isPaintedAsOwn = IsOwnedByTeam();
  const auto color = _isPaintedAsOwn ? config.AllyColor : config.EnemyColor;
  for (const auto& model : {_currentModel, _tempNewModel})
    if (const auto customization = model ? model->GetComponent<CustomizationBuilding>() : nullptr)
      customization->Apply(_isPaintedAsOwn, materials, color);
  if (_destructionPlayer) _destructionPlayer->ApplyCustomization(_isPaintedAsOwn, materials, color);
}

void BuildingView::InitializeWeapons() {
  if (!_weaponOwnerView) return;
  _weaponOwnerView->Initialize(*Game(), Entity());
  // Initialization is repeated after building and after reconstruction, so the fire range has to
  // be brought back in line with the selection each time.
  _weaponOwnerView->SetActiveFireRangeView(_isSelected);
}

// After a reconnect it goes on from where the construction stands.
void BuildingView::Raise(Ref<GameObject> model) const {
  // The rise takes the first 0.8 of the building time, and left is the share of it still to come.
  // With 20 seconds in all and progress 0.4, left is 1 - 0.4 / 0.8 = 0.5: the model starts half of
  // _raiseDepth below the ground and needs 0.5 * 0.8 * 20 = 8 seconds. From progress 0.8 on, left
  // is 0 and the model stands in place.
  const auto left = std::max(0.0f, 1 - BuildProgress() / kRaisePart);
  if (model)
    model->AddComponent<ConstructionModelRaiseAnimation>(left * kRaisePart * GetBuildingMaxTime(),
                                                         kVectorUp * (-left * _raiseDepth));
}

void BuildingView::ShowBuildingProgress() {
  // Completes an earlier scaffolding first, because the field can hold only one and the old
  // instance would otherwise be lost.
  CompleteScaffolding();
  if (_audio && IsOwnedByTeam()) _audio->PlayConstructionStart();
  _scaffoldingInstance = SpawnAt(_scaffolding, GetTransform()->TransformPoint(_scaffoldingLocalOffset),
                                 GetTransform()->Rotation() * _scaffoldingRotation);
  if (!_scaffoldingInstance) return;
  _scaffoldingInstance->GetTransform()->SetLocalScale(_scaffoldingScale);
  _scaffoldingInstance->BuildingView = this;
  _scaffoldingInstance->StartAnimation(GetBuildingMaxTime());
  // Another team's scaffolding must follow this view's visibility, or it would give away a
  // building that the player has not detected.
  if (!IsOwnedByTeam()) _scaffoldingInstance->InheritVisibility(this);
}

void BuildingView::CompleteScaffolding() {
  // The field is emptied before Complete is called, so repeated calls from completion and
  // destruction find nothing to do.
  if (const auto scaffolding = std::exchange(_scaffoldingInstance, nullptr)) scaffolding->Complete();
}

void BuildingView::CompleteBuildingProcess(bool isCancelled) {
  CompleteScaffolding();
  // After a finished reconstruction the swap makes the new model current and leaves the old one in
  // _tempNewModel, where the next line discards it. On cancellation there is no swap, so the new
  // model is the one discarded. A first construction has no second model and keeps its own.
  if (_tempNewModel && !isCancelled) std::swap(_currentModel, _tempNewModel);
  Discard(_tempNewModel);
  // The set of models has just changed, so the list of what is rendered has to be gathered again.
  _renderDetectedView->UpdateRenderList();
  if (!IsOwnedByTeam()) return;
  if (_audio) isCancelled ? _audio->StopConstructionSounds() : _audio->PlayConstructionFinish();
  if (!IsHeadquarters() && _buildingData->buildingType != ConstructionType::None)
    BattleAnalytics::BattleStats().IncrementBuildingStat(_buildingData->id.id, 0);
}

void BuildingView::DestroyModels() {
  Discard(_currentModel);
  Discard(_tempNewModel);
}

void BuildingView::OnBuilt(const EventOnBuildingBuilt& /*event*/) {
  // An event that comes too early loses nothing: InitializeBuilding reads isBuilt from the
  // simulation itself.
  if (!IsInitialized()) return;
  _isBuilt = true;
  CompleteBuildingProcess(false);
  InitializeWeapons();
}

void BuildingView::ShowReconstruction(lockstep::AssetRef<simulation::BuildingData> newData,
                                      std::optional<float> timeLeft) {
  // Comes first because IsReconstructing and GetBuildingMaxTime depend on it. The time left must
  // follow before Raise, which works out the progress from both.
  _newBuildingData = Game()->VerifiedFrame().Find(newData);
  if (!_newBuildingData) return;
  // Without a given time the full reconstruction time is left and progress starts at 0. After a
  // reconnect with 12 of 30 seconds left it is 1 - 12 / 30 = 0.6.
  _buildingTimeLeft = timeLeft.value_or(GetBuildingMaxTime());
  _tempNewModel = SpawnModel(*_newBuildingData);
  Customize();
  Raise(_tempNewModel);
  _renderDetectedView->UpdateRenderList();
  ShowBuildingProgress();
}

void BuildingView::OnReconstructionStarted(const EventOnBuildingReconstructionStarted& event) {
  if (!IsInitialized() || IsReconstructing()) return;
  ShowReconstruction(event.newData);
  _selectView->Deselect();
}

void BuildingView::OnReconstructionCanceled(const EventOnBuildingReconstructionCanceled& /*event*/) {
  // Clearing the data ends the reconstruction state, and a cancellation without a reconstruction
  // under way is ignored.
  if (std::exchange(_newBuildingData, nullptr)) CompleteBuildingProcess(true);
}

void BuildingView::OnReconstructionFinished(const EventOnBuildingReconstructionFinished& /*event*/) {
  if (!IsReconstructing()) return;
  CompleteBuildingProcess(false);
  _buildingData = std::exchange(_newBuildingData, nullptr);
  _buildingLevel = 0;  // that of another card
  // The heal radius and the weapons belonged to the former building, so both are set up anew for
  // the one that replaced it.
  InitRange(Game()->PredictedFrame());
  InitializeWeapons();
}

void BuildingView::OnHeal(const EventOnHeal& /*event*/) {
  const auto* const damageable = Read<Damageable>();
  if (!damageable) return;
  // Takes the health now instead of waiting for the tick, so the full-health test below sees the
  // value after this heal.
  _damageable = *damageable;
  if (_damageable.health >= MaxHealth(_damageable) || !_isBuilt || !_isDetected) return _healGlow.Release();
  // A glow already shown is left running: the null effect skips the block, so repeated heals do
  // not restart it.
  if (const auto effect = _healGlow.IsShown() ? nullptr : _healGlow.Attach(GetTransform())) {
    effect->SetBuildingScale();
    effect->Play();
  }
}

void BuildingView::OnDeath(const EventOnBuildingDestroy& event) {
  // No sound or effect for a building that was called off, for a headquarters, or for an
  // undetected building of another team, whose loss would otherwise be revealed.
  if (event.wasCalledOff || IsHeadquarters() || !(_isDetected || IsOwnedByTeam())) return;
  if (_audio) _audio->PlayDeath();
  SpawnAt(_deathVfx, GetTransform()->Position());
}

void BuildingView::ShowDestructionAppearance(bool withRockets) {
  DestroyModels();
  _renderDetectedView->Reset();
  _selectView->SetSelectionVisibility(false);
  if (_destructionPlayer) _destructionPlayer->WithRockets(withRockets).Play();
}

bool BuildingView::IsHeadquarters() const {
  return _buildingData && _buildingData->buildingType == ConstructionType::Headquarters;
}

bool BuildingView::IsAlive() const {
  // A view whose entity is bound but not yet initialized counts as alive, since its health is
  // still unknown. After destruction the answer is false.
  return _status == ManualDestroyEntityStatus::None || (IsInitialized() && simulation::IsAlive(_damageable));
}

float BuildingView::GetHealthPercentage() const { return Ratio(_damageable.health, MaxHealth(_damageable)); }

std::string BuildingView::GetHealthStringValue() const {
  return IsInitialized() ? HealthText(_damageable.health, MaxHealth(_damageable)) : "0";
}

float BuildingView::GetBuildingMaxTime() const {
  // An unbuilt building needs _buildingData to be set, so callers have to come after
  // InitializeBuilding has stored it. A standing building with nothing under way gets 1, a
  // harmless divisor.
  if (!_isBuilt) return ToFloat(_buildingData->GetBuildingTime());
  return IsReconstructing() ? ToFloat(_newBuildingData->GetReconstructionTime()) : 1;
}

float BuildingView::BuildProgress() const {
  if (!IsInitialized()) return 0;
  const auto maxTime = GetBuildingMaxTime();
  // A building at rest is complete, and so is one whose maximum time is zero or less, which also
  // avoids a division by zero.
  return (_isBuilt && !IsReconstructing()) || maxTime <= 0 ? 1 : 1 - _buildingTimeLeft / maxTime;
}

bool BuildingView::IsReconstructionAvailable() const {
  if (!IsInitialized() || _buildingData->buildingType == ConstructionType::HQFortification) return false;
  const auto& frame = Game()->VerifiedFrame();
  const auto* const constructor = TryGetBuildingConstructor(frame, GetPlayerNumber());
  if (!constructor) return false;
  for (const auto [idHashcode, reference] : frame.Resolve(constructor->availableBuildingData)) {
    const auto* const other = frame.Find(reference);
    // There must be another building of the same type to change into; the building that already
    // stands here does not count.
    if (other && idHashcode != _buildingData->id.idHashcode && other->buildingType == _buildingData->buildingType)
      return true;
  }
  return false;
}

int BuildingView::GetLevel(const Frame& frame) const {
  const auto* const player = frame.PlayerData<RuntimePlayer>(GetPlayerNumber());
  // A level of 1 or more is the cached answer. Zero means not known yet, so the search is repeated
  // until the player and the building data are there.
  if (_buildingLevel >= 1 || !player || !_buildingData) return _buildingLevel;
  const auto card = std::ranges::find(player->buildingCards, _buildingData->id.idHashcode, &RuntimePlayerCard::idHash);
  // A building without a card of its own takes the player's general building level.
  return _buildingLevel = card == player->buildingCards.end() ? player->buildingsLevel : card->level;
}

int BuildingView::GetNation() const {
  const auto* const player = Game() ? Game()->VerifiedFrame().PlayerData<RuntimePlayer>(GetPlayerNumber()) : nullptr;
  return player ? player->nation : 0;
}

float BuildingView::GetResourcePerSec(const Frame& frame, PriceResource type) const {
  const auto* const building = frame.Get<Building>(Entity());
  const auto* const generator = frame.Get<ResourceGenerator>(Entity());
  if (type != PriceResource::SUPPLY || !IsInitialized() || !building || !building->isBuilt || !generator) return 0;
  // Rounded up after the battle's modifier: an income of 1.2 is reported as 2.
  return std::ceil(ToFloat(frame.Setup<RuntimeConfig>().GlobalBattleModifiers.ApplyModifier(
      NumericModifierKey::SupplyIncomeModifier, GetSupplyPerSecond(frame, *generator, GetPlayerNumber()))));
}

bool BuildingView::IsUnitCreator(const Frame& frame) const { return frame.Has<Recruiter>(Entity()); }

const Recruiter& BuildingView::GetRecruiter(const Frame& frame) const {
  if (const auto* const recruiter = frame.Get<Recruiter>(Entity())) return *recruiter;
  throw InvalidOperationException(Format("{0} does not have recruiter component type", Entity()));
}

bool BuildingView::TrySelect(bool /*freshSelection*/) {
  if (_isSelected) return false;
  // The previous building has to go first: its TryDeselect sets the shared reference to null,
  // which would wipe out this building if it had been stored already.
  if (s_selectedBuilding) s_selectedBuilding->TryDeselect();
  s_selectedBuilding = this;
  _isSelected = true;
  _selectView->Select();
  if (_weaponOwnerView) _weaponOwnerView->SetActiveFireRangeView(true);
  return true;
}

bool BuildingView::TryDeselect() {
  // A building that is not selected leaves here without touching the shared reference, which may
  // belong to another one.
  if (!std::exchange(_isSelected, false)) return false;
  s_selectedBuilding = nullptr;
  _selectView->Deselect();
  SetActiveFireRangeView(false);
  return true;
}

void BuildingView::SetActiveFireRangeView(bool isActive) {
  if (_weaponOwnerView) _weaponOwnerView->SetActiveFireRangeView(isActive);
  if (_rangeDisplay && _rangeDisplay->HasRadius()) _rangeDisplay->SetActive(isActive);
}

void BuildingView::InitRange(const Frame& frame) {
  const auto* const zone = FindHealZone(frame, Entity());
  // A building without a heal zone is given radius 0, so a range from a former building or entity
  // does not linger.
  if (_rangeDisplay) _rangeDisplay->UpdateSettings(zone ? ToFloat(zone->radius) : 0, UnitRangeType::Heal);
}

}  // namespace game::views
