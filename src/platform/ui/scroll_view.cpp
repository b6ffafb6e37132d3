#include "platform/ui/scroll_view.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/core/fields.h"
#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

constexpr float kGlideLeft = 0.135f;  // of the velocity after a second
constexpr float kSpringTime = 0.1f;   // seconds until about a third of the way back is left
constexpr float kStill = 1;           // units a second
constexpr float kNear = 0.01f;        // units
// Units a second at which a small control has passed before a finger is down.
constexpr float kTooFastToAim = 400;
constexpr Axis kAxes[] = {Axis::Horizontal, Axis::Vertical};

}  // namespace

float ScrollPositionOf(std::ptrdiff_t index, std::ptrdiff_t count, int columnCount) {
  const auto last = std::max<std::ptrdiff_t>(count - 1, 0) / columnCount;
  if (last == 0) return 1;
  const auto part = std::min(static_cast<float>(index / columnCount) / static_cast<float>(last), 1.0f);
  return part < 0.1f ? 1 : 1 - part;
}

void ScrollView::Visit(Fields& fields) {
  fields("viewport", _viewport, "");
  fields("content", _content);
  fields("horizontal", _isHorizontal);
  fields("vertical", _isVertical);
  fields("limit", _limit);
  fields("inertia", _hasInertia);
  fields("wheelStep", _wheelStep);
  fields("horizontalBar", _horizontalBar, "");
  fields("verticalBar", _verticalBar, "");
}

void ScrollView::OnEnable() {
  if (_horizontalBar) _horizontalBar->ValueChanged.Subscribe(this, &ScrollView::OnHorizontalBar);
  if (_verticalBar) _verticalBar->ValueChanged.Subscribe(this, &ScrollView::OnVerticalBar);
}

void ScrollView::OnDisable() {
  if (_horizontalBar) _horizontalBar->ValueChanged.Unsubscribe(this, &ScrollView::OnHorizontalBar);
  if (_verticalBar) _verticalBar->ValueChanged.Unsubscribe(this, &ScrollView::OnVerticalBar);
  _isDragged = _hasBegun = false;
  _velocity = {};
}

void ScrollView::OnHorizontalBar(float value) {
  if (!_isShowingBars) SetNormalized(Axis::Horizontal, value);
}

void ScrollView::OnVerticalBar(float value) {
  if (!_isShowingBars) SetNormalized(Axis::Vertical, value);
}

// In the viewport's own space.
ScrollView::Extent ScrollView::ExtentAlong(Axis axis) const {
  const auto& view = *Viewport();
  const auto toView = view.LocalToWorld().InversePlacement();
  if (!toView) return {};
  const auto corners = _content->WorldCorners();
  const auto from = toView->TransformPoint(corners[0]);
  const auto to = toView->TransformPoint(corners[2]);
  const auto rect = view.LocalRect();
  return axis == Axis::Horizontal ? Extent{rect.x, rect.width, from.x, to.x - from.x}
                                  : Extent{rect.y, rect.height, from.y, to.y - from.y};
}

float ScrollView::Normalized(Axis axis) const {
  const auto extent = ExtentAlong(axis);
  if (extent.Spare() <= kNear) return axis == Axis::Horizontal ? 0.0f : 1.0f;  // all is seen, from its beginning
  return (extent.viewFrom - extent.contentFrom) / extent.Spare();
}

Vector2 ScrollView::NormalizedPosition() const {
  return _content ? Vector2{Normalized(Axis::Horizontal), Normalized(Axis::Vertical)} : Vector2{0, 1};
}

void ScrollView::SetNormalizedPosition(Vector2 position) {
  SetNormalized(Axis::Horizontal, position.x);
  SetNormalized(Axis::Vertical, position.y);
}

void ScrollView::SetNormalized(Axis axis, float position) {
  if (!_content) return;
  const auto extent = ExtentAlong(axis);
  if (extent.Spare() <= kNear) return;
  Vector2 delta;
  Along(delta, axis) = extent.viewFrom - position * extent.Spare() - extent.contentFrom;
  MoveContent(delta);
  Along(_velocity, axis) = 0;
}

void ScrollView::MoveContent(Vector2 delta) { _content->SetAnchoredPosition(_content->AnchoredPosition() + delta); }

// How far the content has to move so that no room is left empty. A small one stays at its beginning.
float ScrollView::Overshoot(Axis axis) const {
  const auto extent = ExtentAlong(axis);
  const auto atStart = extent.viewFrom - extent.contentFrom;
  const auto atEnd = atStart - extent.Spare();
  if (extent.Spare() <= 0) return axis == Axis::Horizontal ? atStart : atEnd;
  return atStart < 0 ? atStart : std::max(atEnd, 0.0f);
}

void ScrollView::OnPotentialDrag(PointerEvent& event) {
  if (event.Button != PointerButton::Primary) return;
  _hasBegun = false;
  // What just passes below the pointer isn't meant, whether the list was thrown or scrolls by itself.
  if (_content && _speed > kTooFastToAim) PointerInput::ForgetPress(_content->GetGameObject());
  _velocity = {};
}

void ScrollView::OnBeginDrag(PointerEvent& event) {
  if (event.Button != PointerButton::Primary || !_content || !IsActiveAndEnabled()) return;
  const auto point = Viewport()->ToLocal(event.Position);
  if (!point) return;
  _isDragged = _hasBegun = true;
  _dragFrom = *point;
  _contentFrom = _content->AnchoredPosition();
  Grabbed.Raise();
}

void ScrollView::OnDrag(PointerEvent& event) {
  const auto point = Viewport()->ToLocal(event.Position);
  if (!_isDragged || !_content || !point) return;
  auto moved = *point - _dragFrom;
  for (const auto axis : kAxes)
    if (!Scrolls(axis)) Along(moved, axis) = 0;
  _content->SetAnchoredPosition(_contentFrom + moved);
  if (_limit == ScrollLimit::None) return;
  Vector2 back;
  for (const auto axis : kAxes) {
    if (!Scrolls(axis)) continue;
    const auto overshoot = Overshoot(axis);
    const auto view = std::max(Along(Viewport()->Size(), axis), 1.0f);
    // The farther it is pulled, the less it follows.
    const auto given = _limit == ScrollLimit::Hard ? 0 : view * (1 - 1 / (std::abs(overshoot) / view * 0.55f + 1));
    Along(back, axis) = overshoot - std::copysign(given, overshoot);
  }
  MoveContent(back);
}

void ScrollView::OnEndDrag(PointerEvent& event) {
  if (event.Button == PointerButton::Primary) _isDragged = false;
}

void ScrollView::OnScroll(PointerEvent& event) {
  if (!_content) return;
  Grabbed.Raise();
  auto delta = event.ScrollDelta * -_wheelStep;          // The content moves against the view.
  if (!_isVertical && delta.x == 0) delta.x = -delta.y;  // The wheel moves whatever there is to move, down is onwards.
  Vector2 moved{_isHorizontal ? delta.x : 0, _isVertical ? delta.y : 0};
  MoveContent(moved);
  Vector2 back;
  for (const auto axis : kAxes)
    if (Scrolls(axis) && _limit != ScrollLimit::None) Along(back, axis) = Overshoot(axis);
  MoveContent(back);
  _velocity = {};
}

// Lets go of the pointer, the content runs on and comes back from beyond its ends.
void ScrollView::Glide(Axis axis, float seconds) {
  auto& velocity = Along(_velocity, axis);
  const auto overshoot = _limit == ScrollLimit::None ? 0 : Overshoot(axis);
  Vector2 delta;
  if (std::abs(overshoot) > kNear) {
    velocity = 0;
    const bool isClose = _limit == ScrollLimit::Hard || std::abs(overshoot) < 1;
    Along(delta, axis) = isClose ? overshoot : overshoot * (1 - std::exp(-seconds / kSpringTime));
  } else if (velocity != 0) {
    velocity *= std::pow(kGlideLeft, seconds);
    if (std::abs(velocity) < kStill || !_hasInertia) velocity = 0;
    Along(delta, axis) = velocity * seconds;
  }
  if (delta != Vector2()) MoveContent(delta);
}

void ScrollView::OnLateFrame() {
  if (!_content) return;
  const auto seconds = GameTime::Delta();
  for (const auto axis : kAxes) {
    if (!Scrolls(axis) || seconds <= 0) continue;
    // Where frames are slow, a throw may be over within one. In longer drags a finger's roll as it lifts doesn't count.
    if (_isDragged || _hasBegun) {
      const auto speed = (Along(_content->AnchoredPosition(), axis) - Along(_lastPosition, axis)) / seconds;
      auto& velocity = Along(_velocity, axis);
      velocity += (speed - velocity) * std::min(seconds * 10, 1.0f);
    }
    if (!_isDragged) Glide(axis, seconds);
  }
  _hasBegun = false;
  const auto position = _content->AnchoredPosition();
  _speed = seconds > 0 ? Length(position - _lastPosition) / seconds : 0;
  _lastPosition = position;

  const std::array now{ExtentAlong(Axis::Horizontal), ExtentAlong(Axis::Vertical)};
  if (now == std::exchange(_seen, now)) return;
  ShowBars();
  ValueChanged.Raise(NormalizedPosition());
}

void ScrollView::ShowBars() {
  _isShowingBars = true;
  const auto show = [this](Ref<Scrollbar> bar, Axis axis) {
    if (!bar) return;
    const auto extent = ExtentAlong(axis);
    bar->SetSize(extent.contentSize > 0 ? extent.viewSize / extent.contentSize : 1);
    bar->SetValue(Normalized(axis));
  };
  show(_horizontalBar, Axis::Horizontal);
  show(_verticalBar, Axis::Vertical);
  _isShowingBars = false;
}

}  // namespace game
