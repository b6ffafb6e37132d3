#pragma once

#include "platform/theme/theme.h"

namespace game {

// The theme that the files of the assets' folder "Theme" make up, with those of "ThemeOnPhones" or "ThemeOnDesktops".
// Main thread only.
Theme& ContentTheme();

}  // namespace game
