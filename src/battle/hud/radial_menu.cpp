/*
 * Turns finger positions into a choice among elements laid out in a circle. Waking the menu places
 * the elements at equal angles, and enabling it subscribes to finger events. A press arms the
 * menu, updates move the highlight, and a lift runs the highlighted element. Layout and hit
 * testing share one angle convention, degrees clockwise from the top, and must change together.
 */
#include "battle/hud/radial_menu.h"

#include "framework/logging/log_manager.h"
#include "platform/input/touches.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/game_object.h"
#include "platform/scene/space_math.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"

namespace game::hud {
namespace {

const LoggerOf<UIRadialMenu> s_log;

// Passing x before y to atan2 puts zero at the top and makes angles grow clockwise: (1, 0) gives
// 90 and (-1, 0) gives -90.
float DegreesFromTop(Vector2 direction) { return std::atan2(direction.x, direction.y) / kRadiansPerDegree; }

}  // namespace

void UIRadialMenuElement::Visit(Fields& fields) {
  fields("_image", _image, ".");
  fields("_highlightedColor", _highlightedColor);
  fields("_unhighlightedColor", _unhighlightedColor);
  fields("_label", _label);
}

void UIRadialMenuElement::SetOffset(float degrees) { GetTransform()->SetLocalAngles({0, 0, -degrees}); }

void UIRadialMenuElement::SetHighlighted(bool isHighlighted) {
  _image->SetColor(isHighlighted ? _highlightedColor : _unhighlightedColor);
}

std::size_t UIRadialMenu::IndexAt(Vector2 direction, std::size_t count, float globalOffset) {
  const float step = 360 / static_cast<float>(count);
  // Adding half a step centres each sector on its element. With 4 elements and no offset the step
  // is 90: a direction of 50 gives 95 / 90, index 1, while -50 gives -5, wrapped to 355, index 3.
  // The final modulo keeps a quotient rounded up to count in range. The count must not be zero.
  return static_cast<std::size_t>(Repeat(DegreesFromTop(direction) - globalOffset + step / 2, 360) / step) % count;
}

void UIRadialMenu::Visit(Fields& fields) {
  fields("_elements", _elements);
  fields("_textLabel", _textLabel);
  fields("_selectionFollowerContainer", _selectionFollowerContainer, "");
  fields("_lazySelection", _lazySelection);
  fields("_globalOffset", _globalOffset);
}

void UIRadialMenu::OnWake() {
  for (std::size_t i = 0; i < _elements.size(); ++i) {
    // A null element is skipped but keeps its slot, so the others still match the indices that
    // IndexAt returns.
    if (!_elements[i]) {
      s_log.Error("Menu element {0} in the radial menu {1} is null!", i, Name());
      continue;
    }
    _elements[i]->parentMenu = this;
    _elements[i]->SetOffset(static_cast<float>(360 * i) / static_cast<float>(_elements.size()) +
                            static_cast<float>(_globalOffset));
    _elements[i]->SetHighlighted(false);
  }
}

void UIRadialMenu::OnEnable() {
  // Finger events are not received while disabled, so a press from before must not carry over.
  _pressed = false;
  _fingers.push_back(Touches::FingerDowns().Subscribe([this](Finger& finger) { OnFingerDown(finger); }));
  _fingers.push_back(Touches::FingerUpdates().Subscribe([this](Finger& finger) { OnFingerUpdate(finger); }));
  _fingers.push_back(Touches::FingerUps().Subscribe([this](Finger& finger) { OnFingerUp(finger); }));
}

void UIRadialMenu::Show() { GetGameObject()->SetActive(true); }

void UIRadialMenu::Hide() {
  // Clears the highlight and label first, so the menu has no old choice when shown again.
  Highlight(nullptr);
  GetGameObject()->SetActive(false);
}

Vector2 UIRadialMenu::LocalPositionOf(const Finger& finger) const {
  const auto local = GetRect()->ToLocal(finger.ScreenPosition);
  return local ? *local - GetRect()->LocalRect().Center() : Vector2();
}

bool UIRadialMenu::IsOver(const Finger& finger) const {
  const auto size = GetRect()->Size();
  // Without lazy selection the finger must be inside the circle that fits the rectangle: 300 by
  // 200 gives a radius of 100.
  return _lazySelection || Length(LocalPositionOf(finger)) < std::min(size.x, size.y) / 2;
}

void UIRadialMenu::OnFingerDown(const Finger& finger) {
  _pressed = IsOver(finger);
  if (!_pressed) Hide();
}

void UIRadialMenu::OnFingerUpdate(const Finger& finger) {
  if (!_pressed || _elements.empty()) return;
  const auto direction = LocalPositionOf(finger);
  Highlight(IsOver(finger) ? _elements[IndexAt(direction, _elements.size(), static_cast<float>(_globalOffset))]
                           : nullptr);
  if (_selectionFollowerContainer) _selectionFollowerContainer->SetAngles({0, 0, -DegreesFromTop(direction)});
}

void UIRadialMenu::OnFingerUp(const Finger& finger) {
  if (!_pressed || !IsOver(finger)) return;
  // Disarmed before OnTap, so the press is already finished when an override runs.
  _pressed = false;
  if (_highlighted) _highlighted->OnTap();
}

void UIRadialMenu::Highlight(Ref<UIRadialMenuElement> element) {
  // Updates repeat while a finger moves, so the label is translated only when the choice changes.
  if (element == _highlighted) return;
  if (_highlighted) _highlighted->SetHighlighted(false);
  if (element) element->SetHighlighted(true);
  _highlighted = element;
  _textLabel->SetText(element ? Translate(element->LabelTerm()) : std::string());
}

void UIRadialMenuForceDirection::Visit(Fields& fields) { fields("_forcedZRotation", _forcedZRotation); }

void UIRadialMenuForceDirection::OnLateFrame() {
  const auto upright = Quaternion::FromAngles({0, 0, _forcedZRotation});
  // Sets the overall rotation rather than the local one, which cancels turns of the parents, and
  // skips tiny differences.
  if (Angle(GetTransform()->Rotation(), upright) > 0.1f) GetTransform()->SetRotation(upright);
}

}  // namespace game::hud
