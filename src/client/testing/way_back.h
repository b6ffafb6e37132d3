#pragma once

#include "client/testing/journey.h"

namespace game {

// Leaves the battle and closes whatever stands above the main menu, as a player would who wants nothing else. Some
// screens can't be closed, but lead on: a reward that waits to be collected, for example.
void ReturnToMenu(Journey& journey);

}  // namespace game
