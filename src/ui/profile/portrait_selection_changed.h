#pragma once

#include <string>

#include "ui/windows/ui_events.h"

namespace game {

// The player has picked an avatar or a frame. The other id is empty.
struct PortraitSelectionChanged final : IUIControllerEvent {
  std::string avatarId;
  std::string frameId;

  void Reset() override {
    avatarId.clear();
    frameId.clear();
  }
};

}  // namespace game
