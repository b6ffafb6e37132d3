/*
 * Switches a button between two looks and reports its clicks, both to listeners of its own and to
 * one static event that all buttons of this type share.
 */
#include "ui/screens/switching_button.h"

#include <utility>

#include "framework/scene/scene_extensions.h"

namespace game {

Event<UIElementId>& SwitchingButton::ButtonClicked() {
  static Event<UIElementId> event;
  return event;
}

void SwitchingButton::Visit(Fields& fields) {
  fields("_uiObject", _uiObject, ".");
  fields("_button", _button, ".");
  fields("_colorChangingGraphics", _colorChangingGraphics);
  fields("_background", _background);
  fields("_selectedBg", _selectedBg);
  fields("_selectedColor", _selectedColor, "[0.95, 0.75, 0.3]");
  fields("_deselectedBg", _deselectedBg);
  fields("_deselectedColor", _deselectedColor);
}

void SwitchingButton::AddOnClickListener(std::function<void()> action) {
  game::GetComponent(this, _button);
  game::GetComponent(this, _uiObject);
  // The shared event is raised inside each subscription: with two listeners one click raises it
  // twice.
  _onClicks.push_back(_button->Clicked.Subscribe([element = _uiObject, action = std::move(action)] {
    action();
    ButtonClicked().Raise(element->Id());
  }));
}

void SwitchingButton::SetSelected(bool value) {
  // The flag starts as false, so SetSelected(false) on a new button paints nothing, while
  // SetDeselected() does.
  if (_isSelected != value) Show(value);
}

void SwitchingButton::Show(bool isSelected) {
  _isSelected = isSelected;
  _background->SetSprite(isSelected ? _selectedBg : _deselectedBg);
  for (const auto& graphic : _colorChangingGraphics) graphic->SetColor(isSelected ? _selectedColor : _deselectedColor);
}

}  // namespace game
