#include "battle/hud/replacing_button.h"

#include "platform/tasks/frame_loop.h"
#include "platform/ui/rect_transform.h"

namespace game::hud {
namespace {

constexpr float kDeafSeconds = 0.5f;
constexpr float kUnseenSeconds = 0.3f;

struct {
  double time = -kDeafSeconds;
  Vector2 position;
  Ref<ReplacingButton> button;
} s_lastClick;

}  // namespace

void ReplacingButton::OnEnable() { _appearance = GameTime::RealNow(); }

void ReplacingButton::OnPointerClick(PointerEvent& event) {
  const auto now = GameTime::RealNow();
  const bool isMeantForAnother = s_lastClick.button.Get() != this && _appearance >= s_lastClick.time &&
                                 now < s_lastClick.time + kDeafSeconds &&
                                 GetComponent<RectTransform>()->Contains(s_lastClick.position);
  if (isMeantForAnother) return;
  s_lastClick = {now, event.Position, this};
  UIButton::OnPointerClick(event);
}

void SuddenButton::OnEnable() { _appearance = GameTime::RealNow(); }

void SuddenButton::OnPointerDown(PointerEvent& event) {
  _isMeant = GameTime::RealNow() >= _appearance + kUnseenSeconds;
  UIButton::OnPointerDown(event);
}

void SuddenButton::OnPointerClick(PointerEvent& event) {
  if (_isMeant) UIButton::OnPointerClick(event);
}

}  // namespace game::hud
