/*
 * Raises Dismissed on the close key or once the selection moves elsewhere.
 */
#include "ui/widgets/dismissible.h"

#include "framework/locators/find_service.h"
#include "platform/ui/pointer.h"
#include "ui/input/ui_input_actions.h"

namespace game {

void Dismissible::OnEnable() {
  _opener = PointerInput::Selected();
  if (const auto keys = FindService<IUIInputActions>()) _closeKey = keys->OnCloseWindow([this] { Dismissed.Raise(); });
}

void Dismissible::OnFrame() {
  const auto pressed = PointerInput::Selected();
  // The object selected on opening and those below this one don't dismiss it; an empty selection
  // does, unless it was empty on opening.
  if (pressed != _opener && !(pressed && pressed->GetTransform()->IsBelow(GetTransform()))) Dismissed.Raise();
}

}  // namespace game
