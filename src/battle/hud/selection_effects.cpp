/*
 * Shows the state of the selection on the HUD and passes button clicks on to the input.
 * UIToolsWidget and SelectionButtonsGroup read the input controller every frame and keep no copy
 * of its state. SelectionEffect waits for UnitSelectedEvent instead, and its subclass chooses
 * through Answers which modes it plays.
 */
#include "battle/hud/selection_effects.h"

#include "battle/hud/hud_helpers.h"
#include "framework/scene/view_extensions.h"
#include "platform/animation/animator.h"
#include "platform/core/format.h"
#include "services/guidance/game_triggers.h"
#include "telemetry/analytics/battle_analytics.h"
#include "ui/widgets/button.h"
#include "ui/windows/ui_service.h"

namespace game::hud {

void UIToolsWidget::Visit(Fields& fields) { fields("_selectionRect", _selectionRect); }

void UIToolsWidget::OnLateFrame() {
  const auto input = InputController::Find();
  const bool isSelecting = input && input->CurrentState() == input::InputState::RectSquadsSelection;
  // The rectangle is hidden before the return, so it doesn't stay behind when the drag ends or the
  // input is gone.
  SetVisible(_selectionRect, isSelecting);
  if (!isSelecting) return;
  const auto [a, b] = input->GetSelectionRect();
  // Corner 2 stands for the size of the screen, which turns positions into shares of it. On 1000
  // by 1000, a drag from (800, 100) to (200, 500) gives the anchors (0.2, 0.1) and (0.8, 0.5); min
  // and max make the direction of the drag irrelevant.
  const auto screen = GetComponent<RectTransform>()->WorldCorners()[2];
  _selectionRect->SetAnchors({std::min(a.x, b.x) / screen.x, std::min(a.y, b.y) / screen.y},
                             {std::max(a.x, b.x) / screen.x, std::max(a.y, b.y) / screen.y});
}

void SelectionEffect::Visit(Fields& fields) { fields("_animator", _animator, "."); }

void SelectionEffect::OnWake() { UIService::Subscribe<UnitSelectedEvent>(this, &SelectionEffect::OnUnitSelected); }

void SelectionEffect::OnUnitSelected(const UnitSelectedEvent& event) {
  // The mode's printed name is the name of the animator's state, so the two must be renamed
  // together.
  if (Answers(event.Mode)) _animator->Play(AnimationId(Format("{0}", event.Mode)));
}

void SelectionButtonsGroup::Visit(Fields& fields) {
  fields("_selectAllButton", _selectAllButton, "");
  fields("_selectScreenButton", _selectScreenButton, "");
  fields("_addToGroupButton", _addToGroupButton);
  fields("_addToGroupModeAnimationBlock", _addToGroupModeAnimationBlock);
}

void SelectionButtonsGroup::OnWake() {
  using Self = SelectionButtonsGroup;
  if (_selectAllButton) _selectAllButton->Clicked.Subscribe(this, &Self::SelectAll);
  if (_selectScreenButton) _selectScreenButton->Clicked.Subscribe(this, &Self::SelectOnScreen);
  _addToGroupButton->Clicked.Subscribe(this, &Self::SwitchAdditiveSelection);
}

void SelectionButtonsGroup::OnFrame() {
  const auto input = InputController::Find();
  SetVisible(_addToGroupModeAnimationBlock, input && input->AdditiveSelection());
}

void SelectionButtonsGroup::SelectAll() {
  Execute(input::SelectAllSquadsInputCommand());
  ReportButtonClick(UIElementId::WidgetGlobalControlTools_SelectAll);
  ++BattleAnalytics::BattleStats().buttonClicked.selectAll;
}

void SelectionButtonsGroup::SelectOnScreen() {
  Execute(input::SelectAllSquadsOnScreenInputCommand());
  ReportButtonClick(UIElementId::WidgetGlobalControlTools_SelectRectangle);
}

void SelectionButtonsGroup::SwitchAdditiveSelection() {
  // The new value is the opposite of the input's present mode, and OnFrame shows the result.
  // Without an input controller the click does nothing.
  if (const auto input = InputController::Find())
    input->ExecuteCommand(input::AdditiveSelectionModeChangeInputCommand{.active = !input->AdditiveSelection()});
}

}  // namespace game::hud
