// The mouse. The window feeds it, and so do tests:
//
//   Mouse::Move({640, 360});
//   Mouse::Press(PointerButton::Secondary);
//
// Each event goes to the input actions first and to the interface after them. While the mouse stands in for a finger
// (see touches.h), it reaches both only as that finger.
#pragma once

#include "platform/core/event.h"
#include "platform/ui/pointer.h"

namespace game {

class Mouse {
 public:
  static constexpr float kScrollStep = 120;  // what one step of the wheel adds to ScrollDelta

  static bool IsPresent();
  // False before the first move, after the pointer has left the window, and while another window has the focus.
  static bool IsInWindow();
  static Vector2 Position();     // in pixels, from the bottom left
  static Vector2 ScrollDelta();  // since the end of the last frame
  static bool IsPressed(PointerButton button);

  static Event<>& Moves();
  static Event<>& Scrolls();  // also when ScrollDelta returns to zero
  static Event<PointerButton>& Presses();
  static Event<PointerButton>& Releases();

  static void Move(Vector2 position);
  static void Press(PointerButton button = PointerButton::Primary);
  static void Release(PointerButton button = PointerButton::Primary);
  static void Scroll(Vector2 steps);
  static void Leave();
};

}  // namespace game
