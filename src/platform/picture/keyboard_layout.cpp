#include "platform/picture/keyboard_layout.h"

#include <SDL.h>

#include <algorithm>
#include <utility>

#include <X11/XKBlib.h>  // last: it brings macros like None
#undef None

namespace game {
namespace {

constexpr SDL_Keycode kLastOfLatin = 0x24F;

int s_keyboardEvent = 0;  // the type that all events of X's keyboard extension have

// Not for keys that are words, nor for digits, which every keyboard has in one row.
bool BearsSign(Key key) {
  return (key >= Key::A && key <= Key::Z) || (key >= Key::Minus && key <= Key::Backslash) ||
         (key >= Key::Semicolon && key <= Key::Slash);
}

// SDL has no names for keys that only put an accent on the next letter. X counts keys by their places, too.
SDL_Keycode AccentOn(Key key, Display* display) {
  constexpr std::pair<Key, KeyCode> kPlaces[] = {{Key::Minus, 20},        {Key::Equals, 21},    {Key::LeftBracket, 34},
                                                 {Key::RightBracket, 35}, {Key::Semicolon, 47}, {Key::Quote, 48},
                                                 {Key::Backquote, 49},    {Key::Backslash, 51}, {Key::Comma, 59},
                                                 {Key::Period, 60},       {Key::Slash, 61}};
  constexpr std::pair<KeySym, SDL_Keycode> kAccents[] = {{0xFE50, '`'}, {0xFE51, 0xB4}, {0xFE52, '^'},
                                                         {0xFE53, '~'}, {0xFE57, 0xA8}, {0xFE5B, 0xB8}};
  const auto* const place = std::ranges::find(kPlaces, key, &std::pair<Key, KeyCode>::first);
  XkbStateRec state{};
  if (place == std::end(kPlaces) || XkbGetState(display, XkbUseCoreKbd, &state) != Success) return 0;
  const auto symbol = XkbKeycodeToKeysym(display, place->second, state.group, 0);
  const auto* const accent = std::ranges::find(kAccents, symbol, &std::pair<KeySym, SDL_Keycode>::first);
  return accent == std::end(kAccents) ? 0 : accent->second;
}

// Fonts that have only capitals write a small sharp s as two letters.
SDL_Keycode ToCapital(SDL_Keycode letter) {
  if (letter == 0xDF) return 0x1E9E;
  constexpr SDL_Keycode kFirstSmall = 0xE0;
  constexpr SDL_Keycode kLastSmall = 0xFE;
  constexpr SDL_Keycode kDivision = 0xF7;
  return letter >= kFirstSmall && letter <= kLastSmall && letter != kDivision ? letter - 0x20 : letter;
}

}  // namespace

std::string LetterOn(Key key, void* display) {
  if (!BearsSign(key)) return "";
  auto letter = SDL_GetKeyFromScancode(static_cast<SDL_Scancode>(key));
  if (letter & SDLK_SCANCODE_MASK) letter = AccentOn(key, static_cast<Display*>(display));
  return letter <= SDLK_SPACE || letter > kLastOfLatin ? "" : SDL_GetKeyName(ToCapital(letter));
}

void HearOfLayouts(void* display) {
  auto* const server = static_cast<Display*>(display);
  if (XkbQueryExtension(server, nullptr, &s_keyboardEvent, nullptr, nullptr, nullptr))
    XkbSelectEventDetails(server, XkbUseCoreKbd, XkbStateNotify, XkbGroupLockMask, XkbGroupLockMask);
}

void PassOnLayout(const void* event) {
  const auto& original = *static_cast<const XkbEvent*>(event);
  if (s_keyboardEvent == 0 || original.type != s_keyboardEvent || original.any.xkb_type != XkbStateNotify ||
      !(original.state.changed & XkbGroupLockMask))
    return;
  XEvent news{};
  news.xmapping.type = MappingNotify;
  news.xmapping.display = original.any.display;
  news.xmapping.request = MappingKeyboard;
  XPutBackEvent(original.any.display, &news);
}

}  // namespace game
