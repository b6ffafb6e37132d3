/*
 * Lets fingers drive the squad groups. Each button listens to all touches and follows one finger
 * from press to lift: a short press becomes a tap, which fills or selects the group, and a long
 * one opens the radial menu shared by the buttons. Changes go out as input commands, and the
 * button reads its group back in each frame to choose its look.
 */
#include "battle/hud/group_buttons.h"

#include "battle/camera/home_camera_controller.h"
#include "battle/hud/hud_helpers.h"
#include "battle/views/squad_view.h"
#include "framework/scene/view_extensions.h"
#include "platform/animation/animator.h"
#include "platform/input/touches.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "platform/ui/pointer.h"

namespace game::hud {

void UIGroupsMenu::Show(int groupIdx) {
  // Set before showing, so that the menu's elements find their group as soon as they can be
  // tapped.
  _groupIdx = groupIdx;
  Show();
}

void UIGroupsMenu::Hide() {
  _groupIdx = -1;
  UIRadialMenu::Hide();
}

void UIGroupsMenuJoin::OnTap() {
  const auto menu = parentMenu->As<UIGroupsMenu>();
  if (!menu) return;
  // The index is read before Hide, which resets it to -1.
  Execute(input::AddToGroupInputCommand{.groupIdx = menu->GroupIdx(), .units = SelectedSquads()});
  menu->Hide();
}

void UIGroupsMenuDisband::OnTap() {
  const auto menu = parentMenu->As<UIGroupsMenu>();
  if (!menu) return;
  Execute(input::ClearGroupInputCommand{.groupIdx = menu->GroupIdx()});
  menu->Hide();
}

void UIGroupButton::Visit(Fields& fields) {
  fields("_holdTimeThreshold", _holdTimeThreshold);
  fields("_textCount", _textCount);
  fields("_textNumber", _textNumber);
  fields("_backImage", _backImage, ".");
  fields("_normalColor", _normalColor);
  fields("_notSetColor", _notSetColor);
  fields("_selected", _selected);
  fields("_triangleImage", _triangleImage);
  fields("_animator", _animator, ".");
}

void UIGroupButton::OnWake() {
  // These events come for fingers anywhere on the screen, which is how a button learns that
  // something else was touched between two taps.
  Touches::FingerDowns().Subscribe(this, &UIGroupButton::OnFingerDown);
  Touches::FingerUpdates().Subscribe(this, &UIGroupButton::OnFingerUpdate);
  Touches::FingerUps().Subscribe(this, &UIGroupButton::OnFingerUp);
  if (const auto input = InputController::Find())
    input->Subscribe<battle::SquadSelectionChangedEvent>(this, &UIGroupButton::OnSelectionChanged);
}

void UIGroupButton::Setup(int groupIdx, Ref<UIGroupsMenu> radialMenu) {
  _groupIdx = groupIdx;
  _radialMenu = radialMenu;
  _textNumber->SetText(std::to_string(groupIdx + 1));
}

const input::Group* UIGroupButton::Group() const {
  const auto input = InputController::Find();
  return input && _groupIdx >= 0 ? &input->Groups().at(static_cast<std::size_t>(_groupIdx)) : nullptr;
}

// A finger that only rolls means what it has touched, though it may just miss that.
bool UIGroupButton::IsPressedBy(const Finger& finger) const {
  const bool isRolling = Length(finger.ScreenPosition - finger.StartScreenPosition) <= Touches::Roll();
  return Group() && IsActiveAndEnabled() && finger.HasTouched(*GetGameObject()) &&
         (isRolling || GetRect()->Contains(finger.ScreenPosition));
}

void UIGroupButton::OnFingerDown(Finger& finger) {
  // The first finger owns the button; others are ignored until it lifts or its hold is complete.
  if (_finger || !IsPressedBy(finger)) return;
  _finger = &finger;
  _pressedTime = 0;
}

void UIGroupButton::OnFingerUpdate(Finger& finger) {
  if (&finger != _finger || !IsPressedBy(finger) || finger.Down || finger.Up)
    return;  // The time of those two frames is no hold.
  // Time adds up only while the finger presses the button. With a threshold of 0.4 and frames of
  // 0.15 seconds, the third counted frame opens the menu.
  _pressedTime += GameTime::Delta();
  if (_pressedTime < _holdTimeThreshold) return;
  // Forgetting the finger keeps its lift from counting as a tap.
  _finger = nullptr;
  _radialMenu->Show(_groupIdx);
}

// It acts at once, because fast fingers give the group's order right after it. Only the second tap in a row looks at
// the group: who taps it before each order points at a place that must not move away.
void UIGroupButton::OnFingerUp(Finger& finger) {
  const bool isTap = &finger == _finger && IsPressedBy(finger) && !finger.Expired;
  if (&finger == _finger) _finger = nullptr;
  // Runs for any finger's lift, so one that is no tap here breaks the row: after a tap, an order
  // on the field and another tap, isAgain is false.
  const bool isAgain = std::exchange(_wasTapped, isTap);
  if (isTap) Tap(isAgain);
}

void UIGroupButton::Tap(bool isAgain) {
  // The input exists here: a tap has passed IsPressedBy, which needs a group, and Group returns
  // one only when it finds the input.
  if (InputController::Find()->AdditiveSelection()) {
    Fill();
    Execute(input::AdditiveSelectionModeChangeInputCommand{.active = false});
  }
  if (Group()->Count() == 0) return Fill();
  if (isAgain && Group()->IsSelected()) LookAtGroup();
  Select();
}

void UIGroupButton::Fill() {
  const auto squads = SelectedSquads();
  if (squads.empty()) return;
  Execute(input::AddToGroupInputCommand{.groupIdx = _groupIdx, .units = squads});
  Execute(input::SelectGroupInputCommand{.groupIdx = _groupIdx});
  _usedForSelection = true;
}

void UIGroupButton::Select() {
  Execute(input::SelectSquadsInputCommand{.views = Group()->Squads()});
  Execute(input::SelectGroupInputCommand{.groupIdx = _groupIdx});
  _usedForSelection = true;
}

void UIGroupButton::LookAtGroup() const {
  // Taking the front needs a squad; Tap has already returned for a group whose count is 0.
  const auto first = Group()->Squads().front();
  if (const auto camera = camera::HomeCameraController::Instance(); camera && first)
    camera->LookAt(first->GetTransform()->Position(), true, false);
}

void UIGroupButton::OnSelectionChanged(const battle::SquadSelectionChangedEvent& event) {
  const auto* const group = Group();
  // The order of squads doesn't matter: a selection of B, A matches a group of A, B, while A, B, C
  // doesn't. The check for an empty selection keeps an empty group from matching it.
  _usedForSelection = group && !event.views.empty() && std::ranges::is_permutation(event.views, group->Squads());
  if (_usedForSelection) Execute(input::SelectGroupInputCommand{.groupIdx = _groupIdx});
}

void UIGroupButton::OnFrame() {
  using enum GroupButtonState;
  if (!Group()) return;
  const int count = Group()->Count();
  // The cached count starts at -1, so the first frame writes even a 0.
  if (std::exchange(_count, count) != count) _textCount->SetText(std::to_string(count));
  // Otherwise a group that has emptied since it was selected would still look selected.
  if (count == 0) _usedForSelection = false;
  ShowState(_usedForSelection ? Selected : count > 0 ? Set : NotSet);
}

void UIGroupButton::ShowState(GroupButtonState state) const {
  const bool isSelected = state == GroupButtonState::Selected;
  _backImage->SetColor(state == GroupButtonState::NotSet ? _notSetColor : _normalColor);
  SetVisible(_selected, isSelected);
  SetVisible(_triangleImage, state != GroupButtonState::NotSet);
  // The pulse offers the button as a home for squads that are in no selected group.
  const auto input = InputController::Find();
  _animator->SetBool("isPulsing", !isSelected && input->AdditiveSelection() && !input->SelectedSquads().empty() &&
                                      !input->IsGroupSelected());
}

void UIGroupsWidget::Visit(Fields& fields) {
  fields("_groupButtonList", _groupButtonList);
  fields("_radialMenu", _radialMenu);
}

void UIGroupsWidget::OnEnable() {
  // The call to at throws if the list holds fewer buttons than there are groups.
  for (int index = 0; index < input::GroupDispatcher::kGroupsCount; ++index)
    _groupButtonList.at(static_cast<std::size_t>(index))->Setup(index, _radialMenu);
}

}  // namespace game::hud
