#pragma once

#include <functional>

#include "client/testing/journey.h"

namespace game {

// Leaves the battle, and closes whatever stands above the main menu, until the menu leads on again.
void ReturnToMenu(Journey& journey);
// Stops earlier where the player is by then. That is asked while no window moves.
void GoBackUntil(Journey& journey, const std::function<bool()>& isThere);

}  // namespace game
