// What is printed on the keys of the player's own keyboard.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "platform/core/event.h"
#include "platform/ui/keyboard.h"

namespace game {

// Empty for a key that is a word, for other than Latin letters, and without a window.
std::string LetterOn(std::string_view path);

// Called by the window, which knows the layout.
void SetLetters(std::function<std::string(Key)> letterOn);
Event<>& LetterChanges();  // raised by the window when the keyboard has got another layout

}  // namespace game
