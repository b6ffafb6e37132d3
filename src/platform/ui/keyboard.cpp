/*
 * Keeps which keys are down and raises an event at each change, ignoring a press of a key already
 * down and a release of one that isn't.
 */
#include "platform/ui/keyboard.h"

#include <bitset>

#include "platform/ui/pointer.h"

namespace game {
namespace {

std::bitset<256> s_pressed;

}  // namespace

bool Keyboard::IsPressed(Key key) { return s_pressed[static_cast<std::size_t>(key)]; }

Event<Key>& Keyboard::Presses() {
  static Event<Key> presses;
  return presses;
}

Event<Key>& Keyboard::Releases() {
  static Event<Key> releases;
  return releases;
}

void Keyboard::Press(Key key) {
  if (IsPressed(key)) return;
  // Set before the event, so listeners already see the key as pressed.
  s_pressed.set(static_cast<std::size_t>(key));
  Presses().Raise(key);
  PointerInput::EndDoubleClick();
}

void Keyboard::Release(Key key) {
  if (!IsPressed(key)) return;
  s_pressed.reset(static_cast<std::size_t>(key));
  Releases().Raise(key);
}

}  // namespace game
