/*
 * Turns a drag on the outer circle into a direction no longer than 1 and moves the inner circle to
 * match. A press clears the direction, a drag works it out anew and raises OnMoved, and a release
 * puts the picture back but leaves the direction for the listeners of OnUp to read.
 */
#include "battle/hud/joystick_view.h"

#include "battle/widgets/battle_frame.h"
#include "framework/scene/view_extensions.h"
#include "platform/ui/rect_transform.h"

namespace game::hud {

void JoystickView::Visit(Fields& fields) {
  fields("_outerCircle", _outerCircle, ".");
  fields("_innerCircle", _innerCircle);
  fields("_cancellationZone", _cancellationZone);
  fields("_innerAvailable", _innerAvailable);
  fields("_innerUnavailable", _innerUnavailable);
  fields("offsetFactorWithBgSize", _offsetFactorWithBgSize);
  fields("_cancellationRadius", _cancellationRadius);
}

void JoystickView::OnWake() {
  // With the default 0.3, an outer circle 200 wide gives 60, which reaches 30 from the middle,
  // where a stick with a throw of 100 has the length 0.3.
  _cancellationZone->SetSizeDelta(_outerCircle->Size() * _cancellationRadius);
  ResetPosition();
}

void JoystickView::SetAvailability(bool value) {
  SetVisible(_innerAvailable, value);
  SetVisible(_innerUnavailable, !value);
}

void JoystickView::ResetPosition() {
  _innerCircle->SetAnchoredPosition({});
  SetVisible(_cancellationZone, false);
}

void JoystickView::OnPointerDown(PointerEvent& /*event*/) {
  _inputDirection = {};
  OnDown.Raise();
}

void JoystickView::OnDrag(PointerEvent& event) {
  const auto local = _outerCircle->ToLocal(event.Position);
  if (!local) return;
  const auto fullThrow = _outerCircle->Size() * _offsetFactorWithBgSize;
  const Vector2 offset{local->x / fullThrow.x, local->y / fullThrow.y};
  // Shorter offsets stay as they are and longer ones are cut to 1: (3, 4) has the length 5 and
  // becomes (0.6, 0.8).
  _inputDirection = offset * (1 / std::max(Length(offset), 1.0f));
  _innerCircle->SetAnchoredPosition({fullThrow.x * _inputDirection.x, fullThrow.y * _inputDirection.y});
  SetVisible(_cancellationZone, _inputDirection != Vector2());
  OnMoved.Raise(_inputDirection);
}

void JoystickView::OnPointerUp(PointerEvent& /*event*/) {
  ResetPosition();
  OnUp.Raise();
}

}  // namespace game::hud
