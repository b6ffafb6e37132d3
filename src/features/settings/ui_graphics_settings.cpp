/*
 * Shows the current quality preset and frame rate, and applies what the player picks instead. Each
 * OnEnable reads both afresh and only then subscribes, so that marking the current rate isn't
 * taken for a choice. OnDisable drops the subscriptions, which keeps them from piling up when the
 * component is enabled again.
 */
#include "features/settings/ui_graphics_settings.h"

#include <algorithm>
#include <charconv>

#include "framework/logging/log_manager.h"
#include "platform/device/application.h"
#include "platform/device/monitor.h"
#include "platform/localisation/localized_text.h"
#include "services/app/quality_preset_controller.h"
#include "services/settings/settings_controller.h"
#include "ui/visual/screen_settings.h"

namespace game::settings {
namespace {

const LoggerOf<UIGraphicsSettings> s_log;

std::optional<int> RateOf(const UIToggleButton& button) {
  const auto& text = button.Param();
  const auto* const end = text.data() + text.size();
  int rate = 0;
  // The whole text has to be a number that fits an int: "60" gives 60, while "60fps", " 60" and an
  // empty text give nothing.
  if (std::from_chars(text.data(), end, rate) != std::from_chars_result{end, {}}) return std::nullopt;
  return rate;
}

}  // namespace

void UIGraphicsSettings::OnEnable() {
  UpdateAvailablePresets();
  UpdateFpsButtons();
  _subscriptions.push_back(_leftButton->Clicked.Subscribe([this] { StepPreset(-1); }));
  _subscriptions.push_back(_rightButton->Clicked.Subscribe([this] { StepPreset(1); }));
  _subscriptions.push_back(_fpsToggle->OnToggleButtonSwitchEvent.Subscribe([](Ref<UIToggleButton> button) {
    if (const auto rate = RateOf(*button)) SettingsController::Instance()->SetFps(*rate);
  }));
}

// A stored preset that the device no longer offers keeps its name, and the steps begin at the first one.
void UIGraphicsSettings::UpdateAvailablePresets() {
  const auto presets = QualityPresetController::Instance();
  const auto& current = presets->CurrentPreset();
  _availablePresets = presets->AvailablePresets();
  s_log.Information("Updating graphic options. Found {0}, current value {1}", _availablePresets.size(), current);
  const auto found = std::ranges::find(_availablePresets, current);
  _currentPresetIndex = found == _availablePresets.end() ? 0 : static_cast<int>(found - _availablePresets.begin());
  _graphicsName->SetTerm(GetPresetLocalizeTerm(current));
}

void UIGraphicsSettings::UpdateFpsButtons() {
  _fpsToggle->GetGameObject()->SetActive(true);
  s_log.Information("UIGraphicsSettings current {0} max {1}", Application::TargetFrameRate(), Monitor::RefreshRate());
  for (const auto& button : _fpsToggle->Buttons()) {
    const auto rate = RateOf(*button);
    // At a refresh rate of 60 the buttons for 30 and 60 can be pressed and the one for 120 can't.
    // A button without a readable rate is blocked too.
    button->SetInteractable(rate && *rate <= Monitor::RefreshRate());
    if (rate == Application::TargetFrameRate()) _fpsToggle->SwitchButton(button, true);
  }
  // Comes after the loop so that the rate from the settings has the last word where it differs
  // from the target frame rate.
  _fpsToggle->SwitchButton(std::to_string(SettingsController::FPS()), true);
}

void UIGraphicsSettings::StepPreset(int step) {
  const int count = static_cast<int>(_availablePresets.size());
  // With one preset there is nothing to step to, and with none the remainder below would divide by
  // zero.
  if (count < 2) return;
  // Adding count keeps the sum from going negative, as % would keep the sign. With three presets,
  // a step back from 0 gives (0 - 1 + 3) % 3 = 2, and a step on from 2 gives 0.
  _currentPresetIndex = (_currentPresetIndex + step + count) % count;
  const auto& name = _availablePresets[_currentPresetIndex];
  _graphicsName->SetTerm(GetPresetLocalizeTerm(name));
  QualityPresetController::Instance()->ApplyAndSavePreset(name);
}

std::string UIGraphicsSettings::GetPresetLocalizeTerm(const std::string& presetName) const {
  const auto* const preset = QualityPresetController::Instance()->TryGetPresetByName(presetName);
  // Falls back in stages: an unknown preset shows its own name, and a tier without a term shows
  // the tier's name.
  if (!preset) return presetName;
  const auto* const term = _visualConfig->TryGetTerm(preset->Tier);
  return term ? *term : std::string(ToString(preset->Tier));
}

void UIGraphicsSettings::Visit(Fields& fields) {
  fields("_graphicsName", _graphicsName);
  fields("_leftButton", _leftButton);
  fields("_rightButton", _rightButton);
  fields("_fpsToggle", _fpsToggle);
  fields("_visualConfig", _visualConfig);
}

}  // namespace game::settings
