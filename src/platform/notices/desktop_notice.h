#pragma once

#include <string>

namespace game {

// Asks the desktop to show a notification, and returns at once. Without a notification service nothing happens.
void ShowDesktopNotice(std::string applicationName, std::string title, std::string text);

}  // namespace game
