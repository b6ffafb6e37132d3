#pragma once

#include "client/testing/journey.h"

namespace game {

// Leaves the battle, and closes whatever stands above the main menu.
void ReturnToMenu(Journey& journey);

}  // namespace game
