// What is printed on the keys of the player's own keyboard.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "platform/ui/keyboard.h"

namespace game {

// Empty for a key on which a US keyboard has the same, for one that is a word, and without a window.
std::string LetterOn(std::string_view path);

// Called by the window, which knows the layout.
void SetLetters(std::function<std::string(Key)> letterOn);

}  // namespace game
