/*
 * Turns three UI events into calls of the virtual hooks, so a subclass overrides just its
 * reaction; the button ignores its own selection, and a specialization view matters when it opens,
 * not when it closes.
 */
#include "battle/hud/selectable_button.h"

#include "ui/windows/ui_service.h"

namespace game::hud {

void SelectableButton::OnWake() {
  UIService::Subscribe<MissClicked>(this, &SelectableButton::OnMissClicked);
  UIService::Subscribe<BattleDoubleStateButtonSelected>(this, &SelectableButton::OnButtonSelected);
  UIService::Subscribe<BuildingSpecializationUIVisibilityChanged>(this, &SelectableButton::OnSpecializationShown);
}

void SelectableButton::OnButtonSelected(const BattleDoubleStateButtonSelected& event) {
  if (event.sender.Get() != this) OnOtherSelected();
}

void SelectableButton::OnSpecializationShown(const BuildingSpecializationUIVisibilityChanged& event) {
  if (event.visible) Unselect();
}

}  // namespace game::hud
