/*
 * Forwards a button's clicks to ReportButtonClick under the set element id.
 */
#include "ui/guidance/ui_object_button_click_handler.h"

#include "platform/ui/selectable.h"
#include "services/guidance/game_triggers.h"

namespace game {

void UIObjectButtonClickHandler::SetButton(Ref<Button> button) {
  // OnWake sets the button again if SetButton was called earlier; unsubscribing first keeps a
  // click from being reported twice.
  if (_button) _button->Clicked.Unsubscribe(this, &UIObjectButtonClickHandler::OnClick);
  _button = button;
  if (_button) _button->Clicked.Subscribe(this, &UIObjectButtonClickHandler::OnClick);
}

void UIObjectButtonClickHandler::OnClick() { ReportButtonClick(_uiElementId); }

void UIObjectButtonClickHandler::Visit(Fields& fields) {
  fields("_uiElementId", _uiElementId);
  fields("_button", _button, ".");
}

}  // namespace game
