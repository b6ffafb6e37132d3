#pragma once

#include "client/testing/journey.h"

namespace game {

// Leaves the battle, and closes whatever stands above the main menu, until the menu leads on again.
void ReturnToMenu(Journey& journey);

}  // namespace game
