#pragma once

#include "platform/core/subscription.h"
#include "platform/scene/component.h"

namespace game::session {

// Stands beside the renderer of a map's grass, and turns the grass to the local player's side when the battle begins.
class GrassOrientationSwitcher final : public Component {
 protected:
  void OnEnable() override;
  void OnDisable() override { _gameStates.End(); }

 private:
  Subscription _gameStates;
};

}  // namespace game::session
