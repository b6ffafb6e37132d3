/*
 * Keeps the state of the one mouse and passes on what it is told in one of two ways. As a mouse it
 * updates the state, raises its own event and then tells PointerInput; while Touches takes the
 * mouse for a finger, moves and the primary button go to Touches, and presses of other buttons and
 * scrolling are dropped. The end of a frame clears the scrolling, and a loss of focus lets go of
 * all that is held.
 */
#include "platform/input/mouse.h"

#include <bitset>
#include <utility>

#include "platform/device/application.h"
#include "platform/input/touches.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/screen.h"

namespace game {
namespace {

// The ids of real fingers are never negative.
constexpr FingerId kMouseFinger = -1;
constexpr FingerId kRestingFinger = -2;

// The release of a held button goes to the window that has taken the focus.
void LetGo() {
  Mouse::Leave();
  // The fingers are cancelled before the buttons are released, because Mouse::Release lifts them
  // too when the primary button isn't marked as held, and a lifted finger could count as a click.
  for (const auto finger : {kMouseFinger, kRestingFinger}) Touches::Cancel(finger);
  for (const auto button : {PointerButton::Primary, PointerButton::Secondary, PointerButton::Middle})
    Mouse::Release(button);
}

struct MouseState {
  Vector2 position;
  Vector2 restingPosition;  // where the pointer was when Ctrl went down
  Vector2 scroll;
  std::bitset<3> pressed;
  bool isInside = false;
  bool hasFocus = true;

  Event<> moves;
  Event<> scrolls;
  Event<PointerButton> presses;
  Event<PointerButton> releases;

  Subscription focus = Application::Focuses().Subscribe([this](bool isFocused) {
    hasFocus = isFocused;
    if (!isFocused) LetGo();
  });
  // Raises Scrolls once more when the scrolling goes back to zero, so that listeners see it end. A
  // frame without scrolling raises nothing.
  Subscription frameEnd = FrameLoop::AddListener(FramePhase::Last, [this] {
    if (std::exchange(scroll, {}) != Vector2()) scrolls.Raise();
  });
};

MouseState& TheMouse() {
  static auto& state = *new MouseState;  // never destroyed: components may end with the program
  return state;
}

bool IsCtrlHeld() { return Keyboard::IsPressed(Key::LeftCtrl) || Keyboard::IsPressed(Key::RightCtrl); }

std::size_t IndexOf(PointerButton button) { return static_cast<std::size_t>(button); }

}  // namespace

bool Mouse::IsPresent() { return !Touches::IsMouseAFinger(); }
bool Mouse::IsInWindow() { return TheMouse().isInside && TheMouse().hasFocus; }
Vector2 Mouse::Position() { return TheMouse().position; }
Vector2 Mouse::ScrollDelta() { return TheMouse().scroll; }
bool Mouse::IsPressed(PointerButton button) { return TheMouse().pressed[IndexOf(button)]; }

Event<>& Mouse::Moves() { return TheMouse().moves; }
Event<>& Mouse::Scrolls() { return TheMouse().scrolls; }
Event<PointerButton>& Mouse::Presses() { return TheMouse().presses; }
Event<PointerButton>& Mouse::Releases() { return TheMouse().releases; }

void Mouse::Move(Vector2 position) {
  auto& mouse = TheMouse();
  const auto size = Screen::Size();  // A held button is followed beyond it.
  mouse.isInside = position.x >= 0 && position.y >= 0 && position.x <= size.x && position.y <= size.y;
  const bool hasMoved = std::exchange(mouse.position, position) != position;
  // With Ctrl held the resting place stays behind, and Press puts the second finger there.
  if (!IsCtrlHeld()) mouse.restingPosition = position;
  if (!IsPresent()) return Touches::Move(kMouseFinger, position);
  if (hasMoved) mouse.moves.Raise();
  PointerInput::Move(position);
}

void Mouse::Press(PointerButton button) {
  if (IsPresent()) {
    // Set before the event, so that a listener that asks IsPressed already gets true.
    TheMouse().pressed.set(IndexOf(button));
    TheMouse().presses.Raise(button);
    PointerInput::Press(button);
  } else if (button == PointerButton::Primary) {
    Touches::Press(kMouseFinger, TheMouse().position);
    if (IsCtrlHeld()) Touches::Press(kRestingFinger, TheMouse().restingPosition);
  }
}

void Mouse::Release(PointerButton button) {
  // Asks for the button and not for IsPresent, so a button pressed before the mouse became a
  // finger is still released as a button.
  if (IsPressed(button)) {
    TheMouse().pressed.reset(IndexOf(button));
    TheMouse().releases.Raise(button);
    PointerInput::Release(button);
  } else if (button == PointerButton::Primary) {
    Touches::Release(kMouseFinger);
    Touches::Release(kRestingFinger);
  }
}

void Mouse::Scroll(Vector2 steps) {
  if (!IsPresent()) return;
  TheMouse().scroll = TheMouse().scroll + steps * kScrollStep;
  TheMouse().scrolls.Raise();
  PointerInput::Scroll(steps);
}

void Mouse::Leave() {
  TheMouse().isInside = false;
  if (IsPresent()) PointerInput::Leave();
}

}  // namespace game
