/*
 * Turns binding paths into controls, reads what a control gives at the moment, and turns keys and
 * paths back into text. Parse looks among the few named controls first and then in the key table;
 * Value asks Keyboard or Mouse afresh on each call, and Covers compares two controls without
 * reading a device. Parse and PathOf share the table, where a key stands at its distance from
 * Key::A, so Parse understands each path that PathOf makes.
 */
#include "platform/input/input_control.h"

#include <cctype>
#include <utility>

#include "platform/input/mouse.h"

namespace game {
namespace {

constexpr std::string_view kKeyboard = "<Keyboard>/";

// From Key::A on, in the order of the enumeration.
// clang-format off
constexpr std::string_view kKeyNames[] = {
    "a", "b", "c", "d", "e", "f", "g", "h", "i", "j", "k", "l", "m",
    "n", "o", "p", "q", "r", "s", "t", "u", "v", "w", "x", "y", "z",
    "1", "2", "3", "4", "5", "6", "7", "8", "9", "0",
    "enter", "escape", "backspace", "tab", "space", "minus", "equals", "leftBracket", "rightBracket", "backslash", "",
    "semicolon", "quote", "backquote", "comma", "period", "slash", "capsLock",
    "f1", "f2", "f3", "f4", "f5", "f6", "f7", "f8", "f9", "f10", "f11", "f12",
    "printScreen", "scrollLock", "pause", "insert", "home", "pageUp", "delete", "end", "pageDown",
    "rightArrow", "leftArrow", "downArrow", "upArrow",
    "numLock", "numpadDivide", "numpadMultiply", "numpadMinus", "numpadPlus", "numpadEnter",
    "numpad1", "numpad2", "numpad3", "numpad4", "numpad5", "numpad6", "numpad7", "numpad8", "numpad9", "numpad0",
    "numpadPeriod",
    "leftCtrl", "leftShift", "leftAlt", "leftMeta", "rightCtrl", "rightShift", "rightAlt", "rightMeta"};
// clang-format on
constexpr int kFirstKey = static_cast<int>(Key::A);
constexpr int kLastKey = static_cast<int>(Key::RightMeta);
// Catches a missing or surplus name but not two that are swapped. The empty entry holds the place
// of a key without a name, so that those after it stay aligned.
static_assert(std::size(kKeyNames) == kLastKey - kFirstKey + 1);

bool IsAnyKeyPressed() {
  for (int key = kFirstKey; key <= kLastKey; ++key)
    if (Keyboard::IsPressed(static_cast<Key>(key))) return true;
  return false;
}

Vector2 ValueOf(bool isPressed) { return {isPressed ? 1.0f : 0.0f, 0}; }

}  // namespace

InputControl InputControl::Parse(std::string_view path) {
  const std::pair<std::string_view, InputControl> named[] = {
      {"<Keyboard>/ctrl", InputControl(Kind::Ctrl)},
      {"<Keyboard>/anyKey", InputControl(Kind::AnyKey)},
      {"<Mouse>/leftButton", InputControl(PointerButton::Primary)},
      {"<Mouse>/rightButton", InputControl(PointerButton::Secondary)},
      {"<Mouse>/middleButton", InputControl(PointerButton::Middle)},
      {"<Mouse>/position", InputControl(Kind::MousePosition)},
      {"<Mouse>/scroll", InputControl(Kind::MouseScroll)}};
  for (const auto& [name, control] : named)
    if (path == name) return control;
  // The bare prefix must be refused here, since its empty rest would match the empty entry of the
  // table.
  if (!path.starts_with(kKeyboard) || path == kKeyboard) return {};
  for (int key = kFirstKey; key <= kLastKey; ++key)
    if (path.substr(kKeyboard.size()) == kKeyNames[key - kFirstKey]) return InputControl(static_cast<Key>(key));
  return {};
}

Vector2 InputControl::Value() const {
  switch (_kind) {
    case Kind::None: break;
    case Kind::Key: return ValueOf(Keyboard::IsPressed(_key));
    case Kind::Ctrl: return ValueOf(Keyboard::IsPressed(Key::LeftCtrl) || Keyboard::IsPressed(Key::RightCtrl));
    case Kind::AnyKey: return ValueOf(IsAnyKeyPressed());
    case Kind::MouseButton: return ValueOf(Mouse::IsPressed(_button));
    case Kind::MousePosition: return Mouse::Position();
    case Kind::MouseScroll: return Mouse::ScrollDelta();
  }
  return {};
}

bool InputControl::Covers(const InputControl& other) const {
  if (_kind == Kind::AnyKey) return other._kind == Kind::Key;
  // Only a control of Kind::Key sets _key, so the kind needs no check of its own.
  if (_kind == Kind::Ctrl) return other._key == Key::LeftCtrl || other._key == Key::RightCtrl;
  // Two controls without a value are equal, yet neither covers the other, so unknown paths never
  // match.
  return _kind != Kind::None && *this == other;
}

std::string PathOf(Key key) {
  const int number = static_cast<int>(key);
  if (number < kFirstKey || number > kLastKey || kKeyNames[number - kFirstKey].empty()) return {};
  return std::string(kKeyboard).append(kKeyNames[number - kFirstKey]);
}

std::string ToHumanReadableString(std::string_view path) {
  // Without a slash rfind gives npos, and adding 1 wraps to 0, so the whole path is the name.
  const auto name = path.substr(path.rfind('/') + 1);
  std::string text;
  for (const unsigned char letter : name) {
    // A digit begins a word only right after Numpad: numpad7 becomes Numpad 7, while f10 becomes
    // F10.
    const bool beginsWord = std::isupper(letter) || (std::isdigit(letter) && text == "Numpad");
    if (beginsWord && !text.empty()) text += ' ';
    text += static_cast<char>(text.empty() ? std::toupper(letter) : letter);
  }
  return text;
}

}  // namespace game
