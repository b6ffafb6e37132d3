#pragma once

#include "client/testing/journey.h"

namespace game {

// Closes whatever stands above the main menu, and waits for what can't be closed.
inline void ReturnToMenu(Journey& journey) {
  constexpr auto kMenu = "MetaMainUIWindow";
  constexpr int kMostScreens = 40;
  for (int i = 0; i < kMostScreens && journey.TopWindow() != kMenu; ++i) {
    journey.Close();
    journey.Wait(std::chrono::milliseconds(500));
  }
  journey.Until([&] { return journey.TopWindow() == kMenu; }, kMenu);
}

}  // namespace game
