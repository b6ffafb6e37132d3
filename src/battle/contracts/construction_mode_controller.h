#pragma once

#include "platform/core/event.h"

namespace game::battle {

// Whether the player is allowed to build.
class ConstructionModeController {
 public:
  // Raised with the new value, while CanBuild still answers the old one.
  static inline Event<bool> OnCanBuildChanged;

  static bool CanBuild() { return s_canBuild; }
  static void SetCanBuild(bool canBuild) {
    if (canBuild == s_canBuild) return;
    OnCanBuildChanged.Raise(canBuild);
    s_canBuild = canBuild;
  }

 private:
  static inline bool s_canBuild = false;
};

}  // namespace game::battle
