/*
 * Works out where a rectangle of the interface stands and how large it is, from its anchors,
 * pivot, anchored position and size delta. The setters store these and call Arrange, which moves
 * the pivot and hands the size to SetShape. That goes on to the children only when the size or the
 * pivot has changed. A root canvas takes its shape from the screen instead.
 */
#include "platform/ui/rect_transform.h"

#include <utility>

#include "platform/core/fields.h"
#include "platform/scene/game_object.h"
#include "platform/ui/canvas.h"
#include "platform/ui/graphic.h"
#include "platform/ui/layout.h"
#include "platform/ui/screen.h"

namespace game {
namespace {

Vector2 Product(Vector2 a, Vector2 b) { return {a.x * b.x, a.y * b.y}; }

}  // namespace

// The size isn't among them, since Arrange derives it from these.
void RectTransform::Visit(Fields& fields) {
  fields("anchorMin", _anchorMin);
  fields("anchorMax", _anchorMax);
  fields("pivot", _pivot);
  fields("anchoredPosition", _anchoredPosition);
  fields("sizeDelta", _sizeDelta);
}

void RectTransform::SetAnchors(Vector2 min, Vector2 max) {
  if (min == _anchorMin && max == _anchorMax) return;
  _anchorMin = min;
  _anchorMax = max;
  Arrange();
}

void RectTransform::SetPivot(Vector2 pivot) {
  if (pivot == _pivot) return;
  _pivot = pivot;
  Arrange();
}

void RectTransform::SetAnchoredPosition(Vector2 position) {
  if (position == _anchoredPosition) return;
  _anchoredPosition = position;
  Arrange();
}

void RectTransform::SetSizeDelta(Vector2 size) {
  if (size == _sizeDelta) return;
  _sizeDelta = size;
  Arrange();
}

Vector2 RectTransform::OffsetMin() const { return _anchoredPosition - Product(_sizeDelta, _pivot); }
Vector2 RectTransform::OffsetMax() const { return OffsetMin() + _sizeDelta; }

void RectTransform::SetOffsets(Vector2 min, Vector2 max) {
  // The size comes first, as the position is reckoned from it: offsets of 10 and -10 give a delta
  // of -20 and, with a pivot of 0.5, a position of 0.
  _sizeDelta = max - min;
  _anchoredPosition = min + Product(_sizeDelta, _pivot);
  Arrange();
}

void RectTransform::SetSize(Axis axis, float size) {
  auto delta = _sizeDelta;
  // Changes the delta by what the present size lacks, so that the anchors' share stays: at a size
  // of 300 with a delta of 100, asking for 250 leaves a delta of 50.
  Along(delta, axis) += size - Along(_size, axis);
  SetSizeDelta(delta);
}

void RectTransform::SetInset(Axis axis, float inset, float size) {
  const bool isFromTop = axis == Axis::Vertical;
  Along(_anchorMin, axis) = Along(_anchorMax, axis) = isFromTop ? 1.0f : 0.0f;
  Along(_sizeDelta, axis) = size;
  const auto pivot = Along(_pivot, axis);
  // The position is that of the pivot, and up is positive: an inset of 10 and a size of 40 with a
  // pivot of 0.5 give -30 from the top, but 30 from the left.
  Along(_anchoredPosition, axis) = isFromTop ? -inset - size * (1 - pivot) : inset + size * pivot;
  Arrange();
}

void RectTransform::Fill() {
  _anchorMin = {0, 0};
  _anchorMax = {1, 1};
  SetOffsets({}, {});
}

std::array<Vector3, 4> RectTransform::WorldCorners() const {
  const auto& toWorld = LocalToWorld();
  const auto rect = LocalRect();
  const auto min = rect.Min();
  const auto max = rect.Max();
  return {toWorld.TransformPoint({min.x, min.y, 0}), toWorld.TransformPoint({min.x, max.y, 0}),
          toWorld.TransformPoint({max.x, max.y, 0}), toWorld.TransformPoint({max.x, min.y, 0})};
}

std::optional<Vector2> RectTransform::ToLocal(Vector2 screenPoint) const {
  const auto toLocal = LocalToWorld().InversePlacement();
  if (!toLocal) return std::nullopt;
  const auto point = toLocal->TransformPoint({screenPoint.x, screenPoint.y, Position().z});
  return Vector2{point.x, point.y};
}

bool RectTransform::Contains(Vector2 screenPoint) const {
  const auto point = ToLocal(screenPoint);
  return point && LocalRect().Contains(*point);
}

RectTransform* RectTransform::RectAbove() const { return Above() ? Above()->Peek<RectTransform>() : nullptr; }

// Where the pivot stands when the anchored position is zero.
Vector2 RectTransform::AnchorPoint() const {
  const auto* const above = RectAbove();
  if (!above) return {};
  // Local positions count from the pivot above, hence the subtraction: anchors 0 and 1 with a
  // pivot of 0.25, in a width of 200 with a pivot of 0.5, give -50.
  return Product(_anchorMin + Product(_anchorMax - _anchorMin, _pivot) - above->_pivot, above->_size);
}

void RectTransform::Arrange() {
  const bool isRoot = _parts.canvas && _parts.canvas->IsRoot();
  // Once it is no root any more, the scale that FillScreen has set must go, or it would stay on
  // top of the scales above.
  if (std::exchange(_fillsScreen, isRoot) && !isRoot) SetLocalScale({1, 1, 1});
  if (isRoot) {
    FillScreen(_parts.canvas->ScaleFactor());
    return;
  }
  const auto* const above = RectAbove();
  MoveTo(AnchorPoint() + _anchoredPosition);
  SetShape(_sizeDelta + (above ? Product(_anchorMax - _anchorMin, above->_size) : Vector2()));
}

// From now on it also fills whatever rectangle it is put into.
void RectTransform::FillScreen(float scale) {
  _anchorMin = {0, 0};
  _anchorMax = {1, 1};
  _anchoredPosition = {};
  _sizeDelta = {};
  SetLocalScale({scale, scale, scale});
  MoveTo(Product(Screen::Size(), _pivot));
  // Divided by the scale, which enlarges it again: 1920 pixels at a scale of 2 are 960 units.
  SetShape(Screen::Size() * (1 / scale));
}

void RectTransform::MoveTo(Vector2 place) { Move({place.x, place.y, LocalPosition().z}); }

void RectTransform::OnPositionSet() {
  // Arrange's sum backwards, so that arranging again keeps the place that was set. A root canvas
  // returns to the screen's all the same.
  _anchoredPosition = Vector2{LocalPosition().x, LocalPosition().y} - AnchorPoint();
  Arrange();
}

void RectTransform::OnChildrenChanged() {
  if (_parts.layout) Layout::Mark(*this);
}

void RectTransform::SetShape(Vector2 size) {
  // The pivot counts too, because the children's anchor points depend on it even when the size
  // stays.
  if (size == _size && _pivot == _shapePivot) return;
  _size = size;
  _shapePivot = _pivot;
  MarkChanged();
  for (auto* const graphic : _parts.graphics) graphic->SetVerticesDirty();
  const auto* const above = RectAbove();
  if (_parts.layout || _parts.fitter || (above && above->_parts.layout)) Layout::Mark(*this);
  ArrangeChildren();
}

// The cast is unchecked and relies on Needs, which asks for a RectTransform on the object.
Ref<RectTransform> UIBehaviour::GetRect() const { return static_cast<RectTransform*>(GetTransform().Get()); }

}  // namespace game
