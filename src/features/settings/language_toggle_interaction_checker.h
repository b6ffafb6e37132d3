#pragma once

#include "platform/scene/component.h"

namespace game::settings {

// Of the toggle buttons below it, hides those whose parameter names no language that the player can choose.
class LanguageToggleInteractionChecker final : public Component {
 protected:
  void OnFirstFrame() override;
};

}  // namespace game::settings
