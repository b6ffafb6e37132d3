/*
 * Judges a click by when its press began: OnEnable sets the time from which presses count,
 * OnPointerDown compares it, and OnPointerClick drops a click whose press came too early.
 */
#include "battle/hud/replacing_button.h"

#include "battle/hud/hud_helpers.h"
#include "platform/tasks/frame_loop.h"

namespace game::hud {

void SuddenButton::OnEnable() {
  constexpr float kUnseenSeconds = 0.3f;
  const auto input = InputController::Find();
  _seen = GameTime::Now() + (input && input->IsFieldBusy() ? kUnseenSeconds : 0);
}

void SuddenButton::OnPointerDown(PointerEvent& event) {
  _isMeant = GameTime::Now() >= _seen;
  UIButton::OnPointerDown(event);
}

void SuddenButton::OnPointerClick(PointerEvent& event) {
  if (_isMeant) UIButton::OnPointerClick(event);
}

}  // namespace game::hud
