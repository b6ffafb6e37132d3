/*
 * Chooses the graphics preset for the device at startup and remembers the player's own choice.
 * OnWake publishes the instance; OnFirstFrame then works out the default preset, lists the presets
 * the device supports, and applies the saved one if it is among them or the default if not. The
 * name of the preset and the mark for custom settings live in preferences, while the custom
 * settings have a file of their own.
 */
#include "services/app/quality_preset_controller.h"

#include <algorithm>

#include "framework/logging/log_manager.h"
#include "framework/utils/stable_sort.h"
#include "platform/core/json.h"
#include "platform/device/application.h"
#include "platform/device/device.h"
#include "platform/scene/scenes.h"
#include "platform/storage/files.h"

namespace game {
namespace {

const LoggerOf<QualityPresetController> s_log;
Ref<QualityPresetController> s_instance;

bool Holds(const std::vector<std::string>& names, const std::string& name) {
  return std::ranges::find(names, name) != names.end();
}

std::filesystem::path CustomSettingsFile() { return Application::PersistentDataFolder() / "CustomQualitySettings"; }

}  // namespace

void QualityPreset::Visit(Fields& fields) {
  fields("PresetName", PresetName);
  fields("Tier", Tier);
  fields("PipelineAsset", PipelineAsset);
}

void DeviceGroupPreset::Visit(Fields& fields) {
  fields("DefaultPreset", DefaultPreset);
  fields("SupportedPresets", SupportedPresets);
  fields("MinRam", MinRam);
  fields("Gpu", Gpu);
  fields("Models", Models);
}

void QualityPresetContainer::Visit(Fields& fields) {
  fields("QualityPresets", QualityPresets);
  fields("DeviceGroupPresets", DeviceGroupPresets);
}

// A listed model decides at once, whatever its memory. Otherwise, groups that need more memory
// than the device has are out, and a listed GPU outweighs a higher MinRam. With 4096 MB, a group
// with MinRam 2000 that lists the GPU beats one with 3000 that doesn't. An empty result means no
// default.
std::string QualityPresetContainer::FindDefaultPreset(const std::string& model, const std::string& gpu,
                                                      int memoryInMegabytes) const {
  if (QualityPresets.empty()) return "";
  auto groups = DeviceGroupPresets;
  // Sorts a copy, since the container must stay as it is. The order decides which group wins when
  // several list the same model.
  StableSortBy(groups, &DeviceGroupPreset::MinRam);
  const auto rank = [&](const DeviceGroupPreset& group) { return std::pair(Holds(group.Gpu, gpu), group.MinRam); };
  const DeviceGroupPreset* best = nullptr;
  for (const auto& group : groups) {
    if (Holds(group.Models, model)) return group.DefaultPreset;
    if (group.MinRam <= memoryInMegabytes && (!best || rank(group) > rank(*best))) best = &group;
  }
  return best ? best->DefaultPreset : "";
}

Ref<QualityPresetController> QualityPresetController::Instance() { return s_instance; }

// The pointer leads into the container, so it holds only as long as the list of presets isn't
// changed.
const QualityPreset* QualityPresetController::TryGetPresetByName(const std::string& name) const {
  if (!_container) return nullptr;
  const auto found = std::ranges::find(_container->QualityPresets, name, &QualityPreset::PresetName);
  return found == _container->QualityPresets.end() ? nullptr : &*found;
}

void QualityPresetController::ApplyAndSavePreset(const std::string& name) {
  const auto* const preset = TryGetPresetByName(name);
  if (!preset) return;
  // Picking a preset ends the use of custom settings.
  if (_customSettingsUsedPrefs) _customSettingsUsedPrefs.SetValue(false);
  WorldSettings::SetQuality(preset->PipelineAsset);
  // Checked after the quality is set, because the same preset may have to be applied again over
  // custom settings. Only the saving and the log are skipped.
  if (CurrentPreset() == name) return;
  _usedPresetPrefs.SetValue(name);
  s_log.Information("Set quality graphic {0}", name);
}

// Empty before the controller wakes, and also when the saved name matches no preset.
std::optional<PresetTier> QualityPresetController::CurrentTier() {
  const auto* preset = s_instance ? s_instance->TryGetPresetByName(s_instance->CurrentPreset()) : nullptr;
  return preset ? std::optional(preset->Tier) : std::nullopt;
}

void QualityPresetController::Visit(Fields& fields) { fields("_container", _container); }

void QualityPresetController::OnWake() {
  Scenes::Keep(this);
  s_instance = this;
}

void QualityPresetController::OnFirstFrame() {
  if (!_container) return s_log.Warning("No quality presets container found");
  if (_container->QualityPresets.empty()) s_log.Warning("No graphics presets found. Settings stay unchanged.");
  const auto defaultPreset =
      _container->FindDefaultPreset(Device::Model(), Device::GraphicsCard(), Device::MemoryInMegabytes());
  // Must come before the check of the saved preset, which looks in the list filled here.
  FindAvailablePresets(defaultPreset);
  s_log.Information("Default preset for device [{0}]. Last used preset [{1}]. Custom settings used - {2}",
                    defaultPreset, CurrentPreset(), _customSettingsUsedPrefs.Value());
  if (Holds(_availablePresets, CurrentPreset())) {
    // The lookup can't be null, because FindAvailablePresets has removed the names without a
    // preset.
    WorldSettings::SetQuality(TryGetPresetByName(CurrentPreset())->PipelineAsset);
    // Only loads the values into _customSettings; the saved preset has already been applied as the
    // base.
    if (_customSettingsUsedPrefs) LoadCustomQualitySettings();
  } else if (defaultPreset.empty()) {
    // With no default for this device, no preset is named and the current settings are stored as
    // custom ones.
    _usedPresetPrefs.SetValue("");
    SaveCustomQualitySettings();
  } else {
    // Also reached when a preset was saved that the device's group doesn't support, which the
    // default then replaces.
    ApplyAndSavePreset(defaultPreset);
  }
}

void QualityPresetController::SaveCustomQualitySettings() {
  _customSettingsUsedPrefs.SetValue(true);
  ReplaceFile(CustomSettingsFile(), ToJson(_customSettings));
}

void QualityPresetController::LoadCustomQualitySettings() {
  const auto file = CustomSettingsFile();
  if (!exists(file)) return;
  try {
    _customSettings = FromJson<CustomQualitySettings>(ReadFile(file));
  } catch (const Exception&) {
    // A file that can't be parsed is removed, so the next start doesn't stumble over it. The
    // assignment never happened, so the settings keep their former values.
    DeleteFile(file);
  }
}

void QualityPresetController::FindAvailablePresets(const std::string& defaultPreset) {
  const auto& groups = _container->DeviceGroupPresets;
  const auto group = std::ranges::find(groups, defaultPreset, &DeviceGroupPreset::DefaultPreset);
  // Leaves the list empty, so no saved preset passes the check in OnFirstFrame.
  if (defaultPreset.empty() || group == groups.end()) return;
  _availablePresets = group->SupportedPresets;
  // Has to come before the sort, which reads the tier of each name without checking for null.
  std::erase_if(_availablePresets, [this](const std::string& name) { return !TryGetPresetByName(name); });
  StableSortBy(_availablePresets, [this](const auto& name) { return TryGetPresetByName(name)->Tier; });
}

}  // namespace game
