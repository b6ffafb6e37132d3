#pragma once

#include <string>

#include "platform/ui/keyboard.h"

namespace game {

// What the layout of X's display has on the key, if that is a Latin letter or a sign; otherwise empty.
std::string LetterOn(Key key, void* display);

}  // namespace game
