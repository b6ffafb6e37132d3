/*
 * Starts and stops the sound emitters of units, buildings, weapons, engines and upgrades. The
 * components hold the emitters and decide which of them sound; the compositions hold components
 * and forward calls to them. Emitters and components may both be absent, in which case nothing
 * sounds. The engine component also remembers the last load, so that it reports only changes.
 */
#include "services/audio/entity_audio.h"

#include "platform/scene/component_classes.h"
#include "services/audio/audio_bank_loader.h"

namespace game {
namespace {

// A missing emitter is passed over here, so callers needn't check.
void Start(const Ref<SoundEmitter>& emitter) {
  if (emitter) emitter->Play();
}

void End(const Ref<SoundEmitter>& emitter) {
  if (emitter) emitter->Stop();
}

}  // namespace

void SelectionAudioComponent::PlaySelection() const { Start(_selectionEmitter); }

void SelectionAudioComponent::Visit(Fields& fields) { fields("_selectionEmitter", _selectionEmitter); }

void DeathAudioComponent::PlayDeath() const { Start(_deathEmitter); }

void DeathAudioComponent::Visit(Fields& fields) { fields("_deathEmitter", _deathEmitter); }

void RepairerAudioComponent::PlayRepairing() const { Start(_repairEmitter); }

void RepairerAudioComponent::StopRepairing() const { End(_repairEmitter); }

void RepairerAudioComponent::Visit(Fields& fields) { fields("_repairEmitter", _repairEmitter); }

// Both emitters start together; the process emitter also serves as the sign that construction is
// under way, which PlayConstructionFinish reads.
void BuildingAudioComponent::PlayConstructionStart() const {
  Start(_constructionStartEmitter);
  Start(_constructionProcessEmitter);
}

void BuildingAudioComponent::StopConstructionSounds() const {
  End(_constructionStartEmitter);
  End(_constructionProcessEmitter);
}

void BuildingAudioComponent::PlayConstructionFinish() const {
  // Without a running process sound there is no completion sound either, so a building whose
  // construction isn't being heard finishes in silence.
  if (!_constructionProcessEmitter || !_constructionProcessEmitter->IsPlaying()) return;
  End(_constructionProcessEmitter);
  Start(_constructionCompleteEmitter);
}

void BuildingAudioComponent::Visit(Fields& fields) {
  fields("_constructionStartEmitter", _constructionStartEmitter);
  fields("_constructionProcessEmitter", _constructionProcessEmitter);
  fields("_constructionCompleteEmitter", _constructionCompleteEmitter);
}

void WeaponAudioComponent::PlayShot() const { Start(_fireEmitter); }

void WeaponAudioComponent::PlayLoop() const { Start(_fireLoopEmitter); }

void WeaponAudioComponent::PlayLoopFinish() const { End(_fireLoopEmitter); }

void WeaponAudioComponent::ReloadingStart() const { Start(_reloadingEmitter); }

void WeaponAudioComponent::ReloadingFinish() const {
  End(_reloadingEmitter);
  Start(_reloadingFinishEmitter);
}

void WeaponAudioComponent::Stop() const {
  // A new emitter of the weapon has to join this list as well as Visit, or Stop would leave it
  // playing.
  for (const auto& emitter :
       {_fireEmitter, _fireLoopEmitter, _reloadingEmitter, _reloadingFinishEmitter, _turnTurretEmitter})
    End(emitter);
}

void WeaponAudioComponent::Visit(Fields& fields) {
  fields("_fireEmitter", _fireEmitter);
  fields("_fireLoopEmitter", _fireLoopEmitter);
  fields("_reloadingEmitter", _reloadingEmitter);
  fields("_reloadingFinishEmitter", _reloadingFinishEmitter);
  fields("_turnTurretEmitter", _turnTurretEmitter);
}

void VehicleEngineAudioComponent::UpdateEngineAudio(float enginePercent, float rotationPercent) {
  constexpr float kIdleLoad = 0.1f;
  const float load = enginePercent + rotationPercent;
  // NaN compares as not greater, so it would pass for idle and could fire the stop trigger;
  // returning keeps the last state instead.
  if (std::isnan(load)) return;
  // Driving and turning add up: 0.06 and 0.06 give 0.12, which is driving, though neither passes
  // 0.1 alone. A load of exactly kIdleLoad is still idle.
  const auto state = load > kIdleLoad ? Load::Driving : Load::Idle;
  // Only driving starts the emitter; going idle leaves it running and just fires the stop trigger.
  // The emitter is asked on each driving update, so one that has ended is started again.
  if (state == Load::Driving && _engineEmitter && !_engineEmitter->IsPlaying()) {
    _engineEmitter->Play();
    _engineParameterCache = Load::Unknown;  // The new sound hasn't heard of the load yet.
  }
  // Stores the new state and returns if it equals the old one, so the triggers fire on changes
  // only. After Unknown the first state counts as a change, even idle.
  if (std::exchange(_engineParameterCache, state) == state) return;
  if (const auto trigger = state == Load::Driving ? _engineStartTrigger : _engineStopTrigger) trigger->Trigger();
}

void VehicleEngineAudioComponent::OnDisable() {
  End(_engineEmitter);
  // Forgetting the load makes the next valid update count as a change, even if the load is the
  // same as before.
  _engineParameterCache = Load::Unknown;
}

void VehicleEngineAudioComponent::Visit(Fields& fields) {
  fields("_engineEmitter", _engineEmitter);
  fields("_engineStartTrigger", _engineStartTrigger);
  fields("_engineStopTrigger", _engineStopTrigger);
}

void EquipmentUpgradeAudioComponent::PlayUpgradeSuccess() const { Start(_upgradeSuccessEmitter); }

void EquipmentUpgradeAudioComponent::PlayUpgradeFail() const { Start(_upgradeFailEmitter); }

void EquipmentUpgradeAudioComponent::Visit(Fields& fields) {
  fields("_upgradeSuccessEmitter", _upgradeSuccessEmitter);
  fields("_upgradeFailEmitter", _upgradeFailEmitter);
}

void CardInfoAudioComponent::PlayUpgrade() const { Start(_upgradeEmitter); }

void CardInfoAudioComponent::PlayLevelUp() const { Start(_levelUpEmitter); }

void CardInfoAudioComponent::PlayMasteryUpgrade(bool isRarity) const {
  // If the chosen emitter is missing nothing sounds; the other one doesn't step in.
  Start(isRarity ? _masteryUpgradeRarityEmitter : _masteryUpgradeEmitter);
}

void CardInfoAudioComponent::Visit(Fields& fields) {
  fields("_upgradeEmitter", _upgradeEmitter);
  fields("_levelUpEmitter", _levelUpEmitter);
  fields("_masteryUpgradeEmitter", _masteryUpgradeEmitter);
  fields("_masteryUpgradeRarityEmitter", _masteryUpgradeRarityEmitter);
}

void EntityAudioComposition::PlaySelection() const {
  if (_selectionAudio) _selectionAudio->PlaySelection();
}

void EntityAudioComposition::PlayDeath() const {
  if (_deathAudio) _deathAudio->PlayDeath();
}

void EntityAudioComposition::Visit(Fields& fields) {
  fields("_selectionAudio", _selectionAudio);
  fields("_deathAudio", _deathAudio);
}

void InfantryAudioComposition::PlayRepairing() const {
  if (_repairerAudio) _repairerAudio->PlayRepairing();
}

void InfantryAudioComposition::StopRepairing() const {
  if (_repairerAudio) _repairerAudio->StopRepairing();
}

void InfantryAudioComposition::Visit(Fields& fields) {
  // The base visits the selection and death components; without this call both would be left out
  // for infantry.
  EntityAudioComposition::Visit(fields);
  fields("_repairerAudio", _repairerAudio);
}

void BuildingAudioComposition::PlayConstructionStart() const {
  if (_buildingAudio) _buildingAudio->PlayConstructionStart();
}

void BuildingAudioComposition::StopConstructionSounds() const {
  if (_buildingAudio) _buildingAudio->StopConstructionSounds();
}

void BuildingAudioComposition::PlayConstructionFinish() const {
  if (_buildingAudio) _buildingAudio->PlayConstructionFinish();
}

void BuildingAudioComposition::Visit(Fields& fields) {
  EntityAudioComposition::Visit(fields);
  fields("_buildingAudio", _buildingAudio);
}

void WeaponAudioComposition::PlayShot() const {
  if (_weaponAudio) _weaponAudio->PlayShot();
}

void WeaponAudioComposition::PlayLoop() const {
  if (_weaponAudio) _weaponAudio->PlayLoop();
}

void WeaponAudioComposition::PlayLoopFinish() const {
  if (_weaponAudio) _weaponAudio->PlayLoopFinish();
}

void WeaponAudioComposition::PlayReloading() const {
  if (_weaponAudio) _weaponAudio->ReloadingStart();
}

void WeaponAudioComposition::PlayReloadingFinish() const {
  if (_weaponAudio) _weaponAudio->ReloadingFinish();
}

void WeaponAudioComposition::Stop() const {
  if (_weaponAudio) _weaponAudio->Stop();
}

void WeaponAudioComposition::Visit(Fields& fields) { fields("_weaponAudio", _weaponAudio); }

void RegisterAudioClasses() {
  RegisterSoundClasses();
  // Classes are registered by type, so a new component or composition has to be added to this list
  // by hand.
  ComponentClasses::Register<SelectionAudioComponent, DeathAudioComponent, RepairerAudioComponent,
                             BuildingAudioComponent, WeaponAudioComponent, VehicleEngineAudioComponent,
                             EquipmentUpgradeAudioComponent, CardInfoAudioComponent, EntityAudioComposition,
                             VehicleAudioComposition, InfantryAudioComposition, BuildingAudioComposition,
                             WeaponAudioComposition>();
  // The container is registered as an asset, not a component: the bank loader loads it by address.
  AssetTypes::Register<AudioBankRefContainer>();
}

}  // namespace game
