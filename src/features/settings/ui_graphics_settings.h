#pragma once

#include <string>
#include <vector>

#include "ui/widgets/toggle_buttons.h"

namespace game {
class LocalizedText;
class QualityPresetVisualConfig;
}  // namespace game

namespace game::settings {

// Lets the player step through the device's quality presets and choose a frame rate. The parameter of each toggle
// button is its rate.
class UIGraphicsSettings final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  void OnDisable() override { _subscriptions.clear(); }

 private:
  void UpdateAvailablePresets();
  void UpdateFpsButtons();
  void StepPreset(int step);
  std::string GetPresetLocalizeTerm(const std::string& presetName) const;

  Ref<LocalizedText> _graphicsName;
  Ref<Button> _leftButton;
  Ref<Button> _rightButton;
  Ref<ToggleController> _fpsToggle;
  Ref<QualityPresetVisualConfig> _visualConfig;
  std::vector<std::string> _availablePresets;
  int _currentPresetIndex = 0;
  std::vector<Subscription> _subscriptions;
};

}  // namespace game::settings
