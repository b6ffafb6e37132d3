// Times in the local settings, as UTC text such as "02/29/2024 13:45:10".
#pragma once

#include <optional>
#include <string>

#include "platform/core/date_time.h"

namespace game {

std::optional<DateTime> LoadTime(const std::string& key);  // nullopt for a text that is no time
void SaveTime(const std::string& key, DateTime time);      // it is on the disk when this returns

}  // namespace game
