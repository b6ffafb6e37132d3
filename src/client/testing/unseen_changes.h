#pragma once

#include <functional>
#include <string>

#include "client/testing/journey.h"

namespace game {

// What the act changes and the player can't see: in windows that lie below another one before and after it, or in his
// profile and settings while nothing changes on the screen. Empty if there is nothing.
std::string UnseenChanges(Journey& journey, const std::function<void()>& act);

}  // namespace game
