#include "battle/hud/replacing_button.h"

#include "platform/tasks/frame_loop.h"

namespace game::hud {
namespace {

constexpr float kUnseenSeconds = 0.3f;

}  // namespace

void SuddenButton::OnEnable() { _appearance = GameTime::RealNow(); }

void SuddenButton::OnPointerDown(PointerEvent& event) {
  _isMeant = GameTime::RealNow() >= _appearance + kUnseenSeconds;
  UIButton::OnPointerDown(event);
}

void SuddenButton::OnPointerClick(PointerEvent& event) {
  if (_isMeant) UIButton::OnPointerClick(event);
}

}  // namespace game::hud
