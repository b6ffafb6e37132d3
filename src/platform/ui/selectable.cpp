/*
 * Turns what happens to a control into a tint of its graphic. The pointer and selection handlers
 * each set one flag through Show, and a flag that changes makes RefreshLook choose a color and
 * fade to it. The handlers don't ask whether the control may be used: CanInteract is asked when
 * the color is chosen and when a button is clicked. A change made while the control is inactive is
 * shown by OnEnable.
 */
#include "platform/ui/selectable.h"

#include <utility>

#include "platform/core/fields.h"
#include "platform/ui/canvas.h"

namespace game {

void ControlColors::Visit(Fields& fields) {
  fields("normal", Normal);
  fields("highlighted", Highlighted);
  fields("pressed", Pressed);
  fields("selected", Selected);
  fields("disabled", Disabled);
  fields("multiplier", Multiplier);
  fields("fadeTime", FadeTime);
}

void Selectable::Visit(Fields& fields) {
  fields("interactable", _isInteractable);
  fields("targetGraphic", _targetGraphic, "");
  fields("colors", _colors);
}

void Selectable::SetInteractable(bool isInteractable) {
  if (std::exchange(_isInteractable, isInteractable) != isInteractable) RefreshLook();
}

bool Selectable::CanInteract() const {
  if (!_isInteractable || !IsActiveAndEnabled()) return false;
  // One group that is switched off is enough, however far above it stands; a group on the
  // control's own object counts too.
  for (const auto* rect = GetRect().Get(); rect; rect = rect->RectAbove()) {
    const auto* const group = rect->GetParts().group;
    if (group && !group->IsInteractable()) return false;
  }
  return true;
}

void Selectable::SetTargetGraphic(Ref<Graphic> graphic) {
  _targetGraphic = graphic;
  RefreshLook();
}

void Selectable::SetColors(const ControlColors& colors) {
  _colors = colors;
  RefreshLook();
}

// The first state that applies wins: a selected control that is pressed shows Pressed, and
// Selected again once it is released.
const Color& Selectable::CurrentColor() const {
  if (!CanInteract()) return _colors.Disabled;
  if (_isPressed) return _colors.Pressed;
  if (_isSelected) return _colors.Selected;
  return _isHovered ? _colors.Highlighted : _colors.Normal;
}

void Selectable::RefreshLook() {
  if (!_targetGraphic || !IsActiveAndEnabled()) return;
  const auto& color = CurrentColor();
  const auto multiplier = _colors.Multiplier;
  _targetGraphic->FadeTint({color.r * multiplier, color.g * multiplier, color.b * multiplier, color.a * multiplier},
                           _colors.FadeTime);
}

void Selectable::Show(bool& state, bool isOn) {
  if (std::exchange(state, isOn) != isOn) RefreshLook();
}

void Selectable::OnPointerEnter(PointerEvent& /*event*/) { Show(_isHovered, true); }
void Selectable::OnPointerExit(PointerEvent& /*event*/) { Show(_isHovered, false); }
void Selectable::OnSelect() { Show(_isSelected, true); }
void Selectable::OnDeselect() { Show(_isSelected, false); }

void Selectable::OnPointerDown(PointerEvent& event) {
  if (event.Button == PointerButton::Primary) Show(_isPressed, true);
}

void Selectable::OnPointerUp(PointerEvent& event) {
  if (event.Button == PointerButton::Primary) Show(_isPressed, false);
}

void Selectable::OnWake() {
  if (!_targetGraphic) _targetGraphic = GetComponent<Graphic>();
}

void Selectable::OnEnable() {
  if (!_targetGraphic) return;
  RefreshLook();
  // Ends the fade that RefreshLook has just begun, so the control doesn't come in with an old
  // tint.
  _targetGraphic->EndFade();
}

// Without this, a control that is hidden while pressed would come back as pressed.
void Selectable::OnDisable() { _isHovered = _isPressed = _isSelected = false; }

void Button::OnPointerClick(PointerEvent& event) {
  if (event.Button == PointerButton::Primary && CanInteract()) Clicked.Raise();
}

}  // namespace game
