// The rows of the desktop's settings, and what they change.
#pragma once

#include <functional>
#include <memory>

#include "features/settings/settings_model.h"

namespace game {
class InputActions;
}

namespace game::settings {

SettingsPageModel BuildMainPage();
// `rebind` is called with the row's action and the number of its binding, `reset` when all are to be as they were.
using Rebind = std::function<void(InputAction& action, std::size_t bindingIndex)>;
SettingsPageModel BuildControlsPage(InputActions& actions, const Rebind& rebind, std::function<void()> reset);
SettingsPageModel BuildAccountPage();

}  // namespace game::settings
