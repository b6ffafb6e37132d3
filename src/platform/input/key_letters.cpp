/*
 * Finds what a key bears by asking a function that is set from outside.
 */
#include "platform/input/key_letters.h"

#include <utility>

#include "platform/input/input_control.h"

namespace game {
namespace {

std::function<std::string(Key)> s_letterOn;

}  // namespace

std::string LetterOn(std::string_view path) {
  // Tries the keys from A to Slash by their paths; a path beyond them gives an empty text.
  if (s_letterOn)
    for (auto key = Key::A; key <= Key::Slash; key = static_cast<Key>(static_cast<int>(key) + 1))
      if (PathOf(key) == path) return s_letterOn(key);
  return "";
}

void SetLetters(std::function<std::string(Key)> letterOn) { s_letterOn = std::move(letterOn); }

Event<>& LetterChanges() {
  static Event<> changes;
  return changes;
}

}  // namespace game
