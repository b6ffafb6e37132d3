// What is printed on the keys of the player's own keyboard.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "platform/ui/keyboard.h"

namespace game {

// Empty for a key that is a word, for other than Latin letters, and without a window.
std::string LetterOn(std::string_view path);

// Called by the window, which knows the layout.
void SetLetters(std::function<std::string(Key)> letterOn);

}  // namespace game
