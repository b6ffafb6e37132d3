#pragma once

namespace game {

// A window to try the interface with, until the game has its own.
void ShowDemoInterface();

}  // namespace game
