#pragma once

#include <string>

namespace game {

// What the player calls the key of a binding's path: the letter on his own keyboard, or its name in his language.
std::string NameOfKey(const std::string& path);

}  // namespace game
