// The keys, for everything but texts.
#pragma once

#include <cstdint>

#include "platform/core/event.h"

namespace game {

// Each is named after what a US keyboard has in its place.
// clang-format off
enum class Key : std::uint8_t {
  None,
  A = 4, B, C, D, E, F, G, H, I, J, K, L, M, N, O, P, Q, R, S, T, U, V, W, X, Y, Z,
  Digit1, Digit2, Digit3, Digit4, Digit5, Digit6, Digit7, Digit8, Digit9, Digit0,
  Enter, Escape, Backspace, Tab, Space, Minus, Equals, LeftBracket, RightBracket, Backslash,
  Semicolon = 51, Quote, Backquote, Comma, Period, Slash, CapsLock,
  F1, F2, F3, F4, F5, F6, F7, F8, F9, F10, F11, F12,
  PrintScreen, ScrollLock, Pause, Insert, Home, PageUp, Delete, End, PageDown,
  RightArrow, LeftArrow, DownArrow, UpArrow,
  NumLock, NumpadDivide, NumpadMultiply, NumpadMinus, NumpadPlus, NumpadEnter,
  Numpad1, Numpad2, Numpad3, Numpad4, Numpad5, Numpad6, Numpad7, Numpad8, Numpad9, Numpad0, NumpadPeriod,
  LeftCtrl, LeftShift, LeftAlt, LeftMeta, RightCtrl, RightShift, RightAlt, RightMeta
};
// clang-format on

class Keyboard {
 public:
  static bool IsPressed(Key key);
  static Event<Key>& Presses();
  static Event<Key>& Releases();

  // Called by the window. A key that is held counts once.
  static void Press(Key key);
  static void Release(Key key);
};

}  // namespace game
