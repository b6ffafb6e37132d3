/*
 * Adjusts objects to their surroundings after the frame's ordinary work. The keeper corrects its
 * position once per request, while the followers copy their reference's size in each late frame. A
 * changed text has its parent layout rebuilt a frame later.
 */
#include "ui/widgets/rect_followers.h"

#include <algorithm>

#include "platform/scene/game_object.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/screen.h"

namespace game {
namespace {

// What is too large for its room keeps to the start if it stood before that, and otherwise to the end.
float Keep(float position, float min, float max) {
  // For something too large, min lies above max: with 100 and 80, a position of 90 gives 100, and
  // 120 gives 80. std::clamp isn't defined for such limits.
  if (position < min) return min;
  return std::min(position, max);
}

}  // namespace

void ScreenInboundKeeper::Offset::Visit(Fields& fields) {
  fields("min", min);
  fields("max", max);
}

void ScreenInboundKeeper::Visit(Fields& fields) {
  fields("_referenceResolution", _referenceResolution);
  fields("offsets", offsets);
}

void ScreenInboundKeeper::Init() {
  const auto& position = GetRect()->LocalPosition();
  _startPosition = {position.x, position.y};
}

void ScreenInboundKeeper::OnLateFrame() {
  if (!std::exchange(_recalculate, false)) return;
  const auto rect = GetRect();
  // Back to the wanted place first, or an earlier correction would be taken for it and the object
  // would never return.
  rect->SetLocalPosition({_startPosition.x, _startPosition.y, 0});
  const auto wanted = rect->Position();
  const auto screen = Screen::Size();
  // A screen of 1280 by 720 gives a scale of 2/3, so a width of 300 has a half of 100 pixels.
  const auto scale = std::min(screen.x / _referenceResolution.x, screen.y / _referenceResolution.y);
  const auto half = rect->SizeDelta() * (scale / 2);
  const auto min = Screen::SafeArea().Min() + offsets.min + half;
  const auto max = Screen::SafeArea().Max() - offsets.max - half;
  rect->SetPosition({Keep(wanted.x, min.x, max.x), Keep(wanted.y, min.y, max.y), wanted.z});
}

void RectFollower::OnWake() {
  if (!_reference) SetEnabled(false);
}

void RectFollower::OnLateFrame() {
  if (_reference) Follow(_reference->SizeDelta());
}

void RectHeightSetter::Visit(Fields& fields) {
  RectFollower::Visit(fields);
  fields("padding", padding);
}

void RectWidthSetter::Visit(Fields& fields) {
  RectFollower::Visit(fields);
  fields("padding", padding);
}

void PreferredHeightSetter::Visit(Fields& fields) {
  RectFollower::Visit(fields);
  fields("most", most);
}

void TextParentLayoutRebuilder::OnWake() {
  _parent = GetComponentInParent<LayoutGroup>();
  if (!_parent) return SetEnabled(false);
  GetComponent<Label>()->PreRender.Subscribe(this, &TextParentLayoutRebuilder::OnPreRender);
}

Task<> TextParentLayoutRebuilder::Rebuild() {
  // The text is just being rendered when this starts, so the layout waits a frame. The parent may
  // be gone by then.
  co_await NextFrame(DestroyToken());
  if (_parent) Layout::RebuildNow(*_parent->GetRect());
}

void ConditionalVisibilityBaseComponent::OnEnable() {
  if (!Condition()) GetGameObject()->SetActive(false);
}

}  // namespace game
