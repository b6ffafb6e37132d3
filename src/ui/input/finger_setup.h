#pragma once

#include "framework/services/platform_utils.h"
#include "platform/core/container.h"
#include "platform/input/touches.h"

namespace game {

// Menus take one finger at a time. In the phone's variant of the game the mouse is a finger.
inline void SetUpFingers(Resolver& services) {
  Touches::SetMultiTouch(false);
  Touches::SetMouseIsAFinger(!services.Resolve<IPlatformUtils>()->IsStandalone());
}

}  // namespace game
