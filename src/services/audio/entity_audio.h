// The sounds of units, buildings, weapons and cards. A view holds the composition of its kind, which forwards to the
// components; a component holds one emitter for each sound. Every reference may be left out, and is silent then.
#pragma once

#include "platform/audio/sound.h"

namespace game {

class SelectionAudioComponent final : public Component {
 public:
  void PlaySelection() const;
  void Visit(Fields& fields) override;

 private:
  Ref<SoundEmitter> _selectionEmitter;
};

class DeathAudioComponent final : public Component {
 public:
  void PlayDeath() const;
  void Visit(Fields& fields) override;

 private:
  Ref<SoundEmitter> _deathEmitter;
};

// The class has no field that tells whether a repair is going on, so the caller pairs each
// PlayRepairing with a StopRepairing.
class RepairerAudioComponent final : public Component {
 public:
  void PlayRepairing() const;
  void StopRepairing() const;
  void Visit(Fields& fields) override;

 private:
  Ref<SoundEmitter> _repairEmitter;
};

// The three emitters follow the stages of one construction: its start, the work while it lasts,
// and its completion. No field records the current stage, so the caller makes the calls in that
// order.
class BuildingAudioComponent final : public Component {
 public:
  void PlayConstructionStart() const;
  void StopConstructionSounds() const;
  void PlayConstructionFinish() const;  // only when the construction could be heard
  void Visit(Fields& fields) override;

 private:
  Ref<SoundEmitter> _constructionStartEmitter;
  Ref<SoundEmitter> _constructionProcessEmitter;
  Ref<SoundEmitter> _constructionCompleteEmitter;
};

// Single shots and continuous fire have emitters of their own, as have the two ends of a reload,
// so one can be changed in the data without touching the others.
class WeaponAudioComponent final : public Component {
 public:
  void PlayShot() const;
  void PlayLoop() const;
  void PlayLoopFinish() const;
  void ReloadingStart() const;
  void ReloadingFinish() const;
  void Stop() const;
  void Visit(Fields& fields) override;

 private:
  Ref<SoundEmitter> _fireEmitter;
  Ref<SoundEmitter> _fireLoopEmitter;
  Ref<SoundEmitter> _reloadingEmitter;
  Ref<SoundEmitter> _reloadingFinishEmitter;
  Ref<SoundEmitter> _turnTurretEmitter;
};

// Switched off, it is silent. It begins anew when the vehicle drives again.
class VehicleEngineAudioComponent final : public Component {
 public:
  // Unlike the Play methods this one is not const, because the load is remembered from call to
  // call in _engineParameterCache. It may be called in every frame, as the engine test does.
  void UpdateEngineAudio(float enginePercent, float rotationPercent);
  void Visit(Fields& fields) override;

 protected:
  void OnDisable() override;

 private:
  // Unknown is neither of the two real loads, so a component in that state differs from whatever
  // the next update finds.
  enum class Load : std::uint8_t { Unknown, Driving, Idle };

  Ref<SoundEmitter> _engineEmitter;
  // A trigger holds its own emitter and parameter values. In the engine test the start trigger
  // sets Load to 1 on the engine's emitter.
  Ref<SoundParameterTrigger> _engineStartTrigger;
  Ref<SoundParameterTrigger> _engineStopTrigger;
  Load _engineParameterCache = Load::Unknown;
};

class EquipmentUpgradeAudioComponent final : public Component {
 public:
  void PlayUpgradeSuccess() const;
  void PlayUpgradeFail() const;
  void Visit(Fields& fields) override;

 private:
  Ref<SoundEmitter> _upgradeSuccessEmitter;
  Ref<SoundEmitter> _upgradeFailEmitter;
};

class CardInfoAudioComponent final : public Component {
 public:
  void PlayUpgrade() const;
  void PlayLevelUp() const;
  void PlayMasteryUpgrade(bool isRarity) const;
  void Visit(Fields& fields) override;

 private:
  Ref<SoundEmitter> _upgradeEmitter;
  Ref<SoundEmitter> _levelUpEmitter;
  Ref<SoundEmitter> _masteryUpgradeEmitter;
  Ref<SoundEmitter> _masteryUpgradeRarityEmitter;
};

// The sounds of everything on the battlefield.
class EntityAudioComposition : public Component {
 public:
  void PlaySelection() const;
  void PlayDeath() const;
  // The two references are private, so the override in a derived composition can reach them only
  // by calling this method.
  void Visit(Fields& fields) override;

 private:
  Ref<SelectionAudioComponent> _selectionAudio;
  Ref<DeathAudioComponent> _deathAudio;
};

// Adds nothing to selection and death. The engine's sound is a component of its own, to which no
// composition here refers.
class VehicleAudioComposition final : public EntityAudioComposition {};

class InfantryAudioComposition final : public EntityAudioComposition {
 public:
  void PlayRepairing() const;
  void StopRepairing() const;
  void Visit(Fields& fields) override;

 private:
  Ref<RepairerAudioComponent> _repairerAudio;
};

class BuildingAudioComposition final : public EntityAudioComposition {
 public:
  void PlayConstructionStart() const;
  void StopConstructionSounds() const;
  void PlayConstructionFinish() const;
  void Visit(Fields& fields) override;

 private:
  Ref<BuildingAudioComponent> _buildingAudio;
};

// The reload calls bear other names here than on the component, where they are ReloadingStart and
// ReloadingFinish.
class WeaponAudioComposition final : public Component {
 public:
  void PlayShot() const;
  void PlayLoop() const;
  void PlayLoopFinish() const;
  void PlayReloading() const;
  void PlayReloadingFinish() const;
  void Stop() const;
  void Visit(Fields& fields) override;

 private:
  Ref<WeaponAudioComponent> _weaponAudio;
};

// These and the platform's sound components.
void RegisterAudioClasses();

}  // namespace game
