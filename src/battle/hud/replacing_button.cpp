#include "battle/hud/replacing_button.h"

#include "platform/tasks/frame_loop.h"
#include "platform/ui/rect_transform.h"

namespace game::hud {

void ReplacingButton::OnEnable() {
  constexpr float kDeafSeconds = 0.5f;
  const bool isUnderPointer = GetComponent<RectTransform>()->Contains(PointerInput::Position());
  _deafUntil = isUnderPointer ? GameTime::RealNow() + kDeafSeconds : 0;
}

void ReplacingButton::OnPointerClick(PointerEvent& event) {
  if (GameTime::RealNow() >= _deafUntil) UIButton::OnPointerClick(event);
}

void ReplacingButton::OnPointerExit(PointerEvent& event) {
  _deafUntil = 0;
  UIButton::OnPointerExit(event);
}

}  // namespace game::hud
