/*
 * Maps pointer places to values and values to handle places. SlidingControl turns a screen point
 * into a part of the track and hands it to MoveHandle; Slider and Scrollbar make their value of
 * it, and Place puts the handle where the new value says. Place works by anchors, so the handle
 * keeps its part of the track when the track changes its size.
 */
#include "platform/ui/slider.h"

#include <algorithm>
#include <cmath>

#include "platform/core/fields.h"

namespace game {

void SlidingControl::Visit(Fields& fields) {
  Selectable::Visit(fields);
  fields("handle", _handle, "");
  fields("direction", _direction);
}

void SlidingControl::SetHandle(Ref<RectTransform> handle) {
  _handle = handle;
  Place();
}

bool SlidingControl::IsReversed() const {
  return _direction == SlideDirection::RightToLeft || _direction == SlideDirection::TopToBottom;
}

// Isn't clamped: a pointer beyond the end gives more than 1, and the value is clamped later. On a
// track 400 wide, a point 282 from the left gives 0.705, or 0.295 if reversed.
float SlidingControl::PartAt(Vector2 screenPoint) const {
  const auto* const above = _handle ? _handle->RectAbove() : nullptr;
  const auto& track = above ? *above : *GetRect();
  const auto point = track.ToLocal(screenPoint);
  const auto rect = track.LocalRect();
  const auto size = IsUpright() ? rect.height : rect.width;
  if (!point || size <= 0) return 0;
  const auto part = (IsUpright() ? point->y - rect.y : point->x - rect.x) / size;
  return IsReversed() ? 1 - part : part;
}

void SlidingControl::PlaceBetween(Ref<RectTransform> rect, float from, float to) const {
  if (!rect) return;
  const auto axis = IsUpright() ? Axis::Vertical : Axis::Horizontal;
  auto min = rect->AnchorMin();
  auto max = rect->AnchorMax();
  Along(min, axis) = IsReversed() ? 1 - to : from;
  Along(max, axis) = IsReversed() ? 1 - from : to;
  rect->SetAnchors(min, max);
}

void SlidingControl::OnPotentialDrag(PointerEvent& event) {
  if (event.Button != PointerButton::Primary || !CanInteract()) return;
  const auto part = PartAt(event.Position);
  const bool isOnHandle = _handle && _handle->Contains(event.Position);
  // A handle taken off its centre keeps that distance during the drag instead of jumping to the
  // pointer.
  _grip = isOnHandle ? part - HandleCenter() : 0;
  if (!isOnHandle) MoveHandle(part);
}

void SlidingControl::OnDrag(PointerEvent& event) {
  if (event.Button == PointerButton::Primary && CanInteract()) MoveHandle(PartAt(event.Position) - _grip);
}

void Slider::Visit(Fields& fields) {
  SlidingControl::Visit(fields);
  fields("fill", _fill, "");
  fields("min", _min);
  fields("max", _max);
  fields("value", _value);
  fields("wholeNumbers", _hasWholeNumbers);
}

void Slider::SetValue(float value) {
  const auto before = _value;
  SetValueSilently(value);
  if (_value != before) ValueChanged.Raise(_value);
}

void Slider::SetValueSilently(float value) {
  // std::clamp needs its bounds in order; with a maximum below the minimum, the value is the
  // minimum.
  _value = std::clamp(_hasWholeNumbers ? std::round(value) : value, _min, std::max(_min, _max));
  Place();
}

void Slider::SetFill(Ref<RectTransform> fill) {
  _fill = fill;
  Place();
}

float Slider::HandleCenter() const { return _max > _min ? (_value - _min) / (_max - _min) : 0; }
void Slider::MoveHandle(float center) { SetValue(_min + center * (_max - _min)); }

void Slider::Place() {
  PlaceBetween(_fill, 0, HandleCenter());
  PlaceBetween(Handle(), HandleCenter(), HandleCenter());
}

void Scrollbar::Visit(Fields& fields) {
  SlidingControl::Visit(fields);
  fields("value", _value);
  fields("size", _size);
}

void Scrollbar::SetValue(float value) {
  value = std::clamp(value, 0.0f, 1.0f);
  if (value == _value) return;
  _value = value;
  Place();
  ValueChanged.Raise(_value);
}

void Scrollbar::SetSize(float size) {
  _size = std::clamp(size, 0.0f, 1.0f);
  Place();
}

// The inverse of HandleCenter: with a size of 0.2, a centre of 0.3 gives (0.3 - 0.1) / 0.8 = 0.25.
// A handle as long as the track has no way to go, and the division would be by 0.
void Scrollbar::MoveHandle(float center) {
  if (_size < 1) SetValue((center - _size / 2) / (1 - _size));
}

void Scrollbar::Place() { PlaceBetween(Handle(), HandleCenter() - _size / 2, HandleCenter() + _size / 2); }

}  // namespace game
