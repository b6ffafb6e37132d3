// The model of the desktop's settings: pages of rows, each a title and one control.
#pragma once

#include <functional>
#include <string>
#include <variant>
#include <vector>

#include "ui/routes/settings_state.h"

namespace game {
class InputAction;
}

namespace game::settings {

struct ButtonModel {
  std::function<std::string()> text;  // asked again when the language changes
  std::function<void()> onClicked;
};

struct ToggleModel {
  std::string leftTerm;
  std::string rightTerm;
  bool isRight = false;
  std::function<void(bool isRight)> onStateChanged;
};

struct SliderModel {
  float value = 0;  // from 0 to 1
  float defaultValue = 0;
  std::function<void(float)> onValueChanged;
  std::string offTerm;  // shown for 0; may be empty
};

struct DropdownModel {
  std::function<std::vector<std::string>()> options;  // in the player's language
  int chosen = 0;
  std::function<void(int)> onChosen;
};

struct KeyBindingModel {
  InputAction* action = nullptr;
  std::size_t bindingIndex = 0;
  bool isBlocked = false;  // only shown
  std::string additionalText;
  std::function<void()> onClicked;
};

using SubtitleModel = std::monostate;
using ButtonsModel = std::vector<ButtonModel>;
using ElementModel =
    std::variant<SubtitleModel, ButtonsModel, ToggleModel, SliderModel, DropdownModel, KeyBindingModel>;

struct SettingsModel {
  std::string titleTerm;  // may be empty
  ElementModel element;
  SettingsMode activenessMode = SettingsMode::Any;
  std::string additionalTitle = {};  // behind the title: a number, or a term

  std::string Title() const;
};

using SettingsPageModel = std::vector<SettingsModel>;

}  // namespace game::settings
