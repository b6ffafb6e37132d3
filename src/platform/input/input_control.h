// The keys, buttons and axes that actions are bound to. Data names them by paths: "<Keyboard>/r", "<Mouse>/scroll".
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/scene/math.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/pointer.h"

namespace game {

class InputControl {
 public:
  InputControl() = default;  // a control that never has a value
  explicit InputControl(Key key) : _kind(Kind::Key), _key(key) {}
  explicit InputControl(PointerButton button) : _kind(Kind::MouseButton), _button(button) {}
  // An unknown path gives a control that never has a value.
  static InputControl Parse(std::string_view path);

  // Keys and buttons give (1, 0) while they are held.
  Vector2 Value() const;
  // Whether it is the other one or stands for it, as "ctrl" does for both Ctrl keys and "anyKey" for all keys.
  bool Covers(const InputControl& other) const;

  bool operator==(const InputControl&) const = default;

 private:
  enum class Kind : std::uint8_t { None, Key, Ctrl, AnyKey, MouseButton, MousePosition, MouseScroll };
  explicit InputControl(Kind kind) : _kind(kind) {}

  Kind _kind = Kind::None;
  Key _key = Key::None;
  PointerButton _button = PointerButton::Primary;
};

// Empty for a key without a name.
std::string PathOf(Key key);
// The control as players know it, without its device: "Left Shift" for "<Keyboard>/leftShift".
std::string ToHumanReadableString(std::string_view path);

}  // namespace game
