// The qualities of the picture: which ones this device offers, and which one the player has chosen.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "framework/storage/player_prefs_wrap.h"
#include "platform/scene/component.h"
#include "platform/world/camera.h"
#include "services/app/preset_tier.h"

namespace game {

struct QualityPreset {
  std::string PresetName;
  PresetTier Tier = PresetTier::Low;
  WorldQuality PipelineAsset{};

  void Visit(Fields& fields);
};

// Settings that the player may tune beside a preset: none so far.
struct CustomQualitySettings {
  void Visit(Fields& /*fields*/) {}
};

struct DeviceGroupPreset {
  std::string DefaultPreset;
  std::vector<std::string> SupportedPresets;
  int MinRam = 0;                   // megabytes
  std::vector<std::string> Gpu;     // the group is preferred for these
  std::vector<std::string> Models;  // these belong to the group whatever their memory

  void Visit(Fields& fields);
};

struct QualityPresetContainer {
  std::vector<QualityPreset> QualityPresets;
  std::vector<DeviceGroupPreset> DeviceGroupPresets;

  // Empty when no group fits the device.
  std::string FindDefaultPreset(const std::string& model, const std::string& gpu, int memoryInMegabytes) const;
  void Visit(Fields& fields);
};

// Stands in the first scene and outlasts it.
class QualityPresetController final : public Component {
 public:
  static Ref<QualityPresetController> Instance();
  static std::optional<PresetTier> CurrentTier();

  const std::string& CurrentPreset() const { return _usedPresetPrefs.Value(); }
  const std::vector<std::string>& AvailablePresets() const { return _availablePresets; }  // lowest tier first
  const QualityPreset* TryGetPresetByName(const std::string& name) const;
  void ApplyAndSavePreset(const std::string& name);  // an unknown name changes nothing

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnFirstFrame() override;

 private:
  void FindAvailablePresets(const std::string& defaultPreset);
  void SaveCustomQualitySettings();
  void LoadCustomQualitySettings();  // what can't be read is deleted

  Ref<QualityPresetContainer> _container;
  PlayerPrefsWrapString _usedPresetPrefs{"QPresetName", "", nullptr, true};
  PlayerPrefsWrapBool _customSettingsUsedPrefs{"CustomQualitySettings", false, nullptr, true};
  std::vector<std::string> _availablePresets;
  CustomQualitySettings _customSettings;
};

}  // namespace game
