#pragma once

#include <string>

#include "platform/ui/keyboard.h"

namespace game {

// What the layout of X's display has on the key, if that is a Latin letter or a sign; otherwise empty.
std::string LetterOn(Key key, void* display);

// SDL hears when X's display gets other layouts, but not when the player changes to another of those that it has. After
// the first call X tells of that, too, and the second, for each of X's events, has SDL read the layout again.
void HearOfLayouts(void* display);
void PassOnLayout(const void* event);

}  // namespace game
