#pragma once

#include "platform/scene/component.h"

namespace game::settings {

// Hides the toggle buttons below it whose parameter names no language that the player can choose.
class LanguageToggleInteractionChecker final : public Component {
 protected:
  void OnFirstFrame() override;
};

}  // namespace game::settings
