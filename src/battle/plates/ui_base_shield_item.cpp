/*
 * Keeps a pooled plate above a point of the world and turns presses of its buttons into one tap.
 * Bind wires the buttons on first use and places the plate; UpdatePosition projects the point
 * through the camera and adds the shift. TrySetVisible takes the same shift out again, so the two
 * have to treat it alike. Presses go through Answers, which decides between left and right, before
 * the derived plate's OnSingleTap runs.
 */
#include "battle/plates/ui_base_shield_item.h"

#include <algorithm>

#include "battle/camera/camera_extensions.h"
#include "battle/contracts/current_action.h"
#include "battle/contracts/desktop_input.h"
#include "battle/input/input_controller.h"
#include "battle/plates/plate_elements.h"
#include "battle/plates/plate_indicators.h"
#include "battle/plates/plate_spacing.h"
#include "battle/signals/drag_companions.h"
#include "battle/views/squad_view.h"
#include "battle/views/view_helpers.h"
#include "framework/locators/find_service.h"
#include "framework/scene/scene_extensions.h"
#include "framework/scene/view_extensions.h"
#include "platform/ui/canvas.h"
#include "platform/ui/screen.h"
#include "platform/world/camera.h"
#include "services/guidance/game_triggers.h"
#include "ui/widgets/button.h"
#include "ui/windows/ui_object.h"

namespace game::plates {

void ShieldItem::Visit(Fields& fields) {
  fields("_yOffset", _yOffset);
  fields("_buttons", _buttons);
  fields("_rightClickButtons", _rightClickButtons);
  fields("_canvasGroup", _canvasGroup, "");
  fields("_containers", _containers);
  fields("_debugBar", _debugBar, "");
  fields("_targetingHighlighter", _targetingHighlighter, "");
}

void ShieldItem::Bind(const Transform& view) {
  // A plate comes back from its pool with _rectTransform already set. Wiring it again would
  // subscribe to each button twice and list the details twice.
  if (!_rectTransform) Wire();
  game::SetVisible(_debugBar, false);
  PlaceAbove(view);
}

void ShieldItem::Wire() {
  _rectTransform = GetRect();
  for (const auto& details : GetComponentsInChildren<UIShieldExtendedInfoSwitcher>(true))
    _details.push_back(details->GetComponent<RectTransform>());
  for (const auto& button : _buttons) {
    button->Clicked.Subscribe(this, &ShieldItem::OnClick);
    button->RightClicked.Subscribe(this, &ShieldItem::OnRightClick);
  }
}

// Without this the next view to get the plate would start with the last one's shift.
void ShieldItem::CleanUp() { _shift = {}; }

void ShieldItem::UpdateBlocking() {
  if (_canvasGroup) _canvasGroup->SetBlocksPointers(!battle::CurrentActions::TakeClicks());
}

void ShieldItem::UpdatePosition(const Vector3& position, const Vector3& up) {
  UpdateBlocking();
  if (!_cameraRef) _cameraRef = camera::CameraExtensions::GetCamera();
  if (!_cameraRef) return;
  const auto point = _cameraRef->WorldToScreenPoint(position + up * _yOffset);
  // What lies behind the camera would be mirrored onto the screen.
  _rectTransform->SetPosition(point.z > 0 ? Vector3{point.x + _shift.x, point.y + _shift.y, 0}
                                          : Vector3{-10000, -10000, 0});
}

bool ShieldItem::TrySetVisible() {
  const auto size = Screen::Size();
  // The corners already contain the shift, so the rectangle is moved by it too. With a shift of 50
  // in y, a corner at y = 40 would stand at -10 alone; 40 lies below the rectangle's start at 50,
  // so it doesn't count.
  const Rect screen{_shift.x, _shift.y, size.x, size.y};  // as seen from where it would stand alone
  const bool isVisible = std::ranges::any_of(
      _rectTransform->WorldCorners(), [&](const Vector3& corner) { return screen.Contains({corner.x, corner.y}); });
  SetVisible(isVisible);
  return isVisible;
}

void ShieldItem::SetVisible(bool value) {
  _isVisible = value;
  SetActiveFast(_containers, value);
}

Vector2 ShieldItem::ScreenPosition() const {
  const auto position = GetTransform()->Position();
  return {position.x, position.y};
}

Rect ShieldItem::Place() const {
  auto place = PlaceOf(*_rectTransform);
  // Only the right edge can grow. A plate at x = 100 with width 80, whose open details end at 230,
  // gets width 130; details that end before 180 change nothing.
  for (const auto& details : _details) {
    if (!details->GetGameObject()->IsActiveInHierarchy()) continue;
    if (const auto shown = PlaceOf(*details); shown.height > 0)
      place.width = std::max(place.width, shown.Max().x - place.x);
  }
  return place;
}

Ref<battle::ITargetingHighlighter> ShieldItem::TargetingHighlighter() const { return _targetingHighlighter; }

std::shared_ptr<input::InputController> ShieldItem::Input() { return input::InputController::Find(); }

bool ShieldItem::IsRepairerSelected() {
  const auto input = Input();
  return input && std::ranges::any_of(input->SelectedSquads(), [](auto squad) { return squad && squad->IsRepairer(); });
}

bool ShieldItem::Answers(PointerButton button) const {
  const auto desktop = FindService<battle::IDesktopInput>();
  const bool takesRightButton = _rightClickButtons && desktop && desktop->IsMouseAvailable();
  // Both click handlers ask this, so only one button leads to a tap: the right one if the flag is
  // set and a mouse is there, otherwise the left.
  return takesRightButton == (button == PointerButton::Secondary);
}

void ShieldItem::OnClick() {
  if (Answers(PointerButton::Primary)) OnSingleTapInternal();
}

void ShieldItem::OnRightClick() {
  if (Answers(PointerButton::Secondary)) OnSingleTapInternal();
}

void ShieldItem::OnSingleTapInternal() {
  // The trigger goes out before the plate reacts; a plate without a UIObject still reacts, but
  // fires none.
  if (const auto element = GetComponent<UIObject>()) GameTriggersManager::Fire(ButtonClicked{element->Id()});
  OnSingleTap();
}

}  // namespace game::plates
