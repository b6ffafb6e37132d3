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

struct State {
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

  Subscription focus = Application::Focuses().Subscribe([this](bool isFocused) { hasFocus = isFocused; });
  Subscription frameEnd = FrameLoop::AddListener(FramePhase::Last, [this] {
    if (std::exchange(scroll, {}) != Vector2()) scrolls.Raise();
  });
};

State& Now() {
  static auto& state = *new State;  // components may end with the program
  return state;
}

bool IsCtrlHeld() { return Keyboard::IsPressed(Key::LeftCtrl) || Keyboard::IsPressed(Key::RightCtrl); }

std::size_t IndexOf(PointerButton button) { return static_cast<std::size_t>(button); }

}  // namespace

bool Mouse::IsPresent() { return !Touches::IsMouseAFinger(); }
bool Mouse::IsInWindow() { return Now().isInside && Now().hasFocus; }
Vector2 Mouse::Position() { return Now().position; }
Vector2 Mouse::ScrollDelta() { return Now().scroll; }
bool Mouse::IsPressed(PointerButton button) { return Now().pressed[IndexOf(button)]; }

Event<>& Mouse::Moves() { return Now().moves; }
Event<>& Mouse::Scrolls() { return Now().scrolls; }
Event<PointerButton>& Mouse::Presses() { return Now().presses; }
Event<PointerButton>& Mouse::Releases() { return Now().releases; }

void Mouse::Move(Vector2 position) {
  auto& mouse = Now();
  const auto size = Screen::Size();  // A held button is followed beyond it.
  mouse.isInside = position.x >= 0 && position.y >= 0 && position.x <= size.x && position.y <= size.y;
  const bool hasMoved = std::exchange(mouse.position, position) != position;
  if (!IsCtrlHeld()) mouse.restingPosition = position;
  if (!IsPresent()) return Touches::Move(kMouseFinger, position);
  if (hasMoved) mouse.moves.Raise();
  PointerInput::Move(position);
}

void Mouse::Press(PointerButton button) {
  if (IsPresent()) {
    Now().pressed.set(IndexOf(button));
    Now().presses.Raise(button);
    PointerInput::Press(button);
  } else if (button == PointerButton::Primary) {
    Touches::Press(kMouseFinger, Now().position);
    if (IsCtrlHeld()) Touches::Press(kRestingFinger, Now().restingPosition);
  }
}

void Mouse::Release(PointerButton button) {
  if (IsPressed(button)) {
    Now().pressed.reset(IndexOf(button));
    Now().releases.Raise(button);
    PointerInput::Release(button);
  } else if (button == PointerButton::Primary) {
    Touches::Release(kMouseFinger);
    Touches::Release(kRestingFinger);
  }
}

void Mouse::Scroll(Vector2 steps) {
  if (!IsPresent()) return;
  Now().scroll = Now().scroll + steps * kScrollStep;
  Now().scrolls.Raise();
  PointerInput::Scroll(steps);
}

void Mouse::Leave() {
  Now().isInside = false;
  if (IsPresent()) PointerInput::Leave();
}

}  // namespace game
