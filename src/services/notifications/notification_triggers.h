// The times at which the things that notifications announce become available.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/core/date_time.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"

namespace game {

struct DueNotification {
  const protomodel::notifications::Notification* config;  // points into the configuration
  std::int64_t delayInMinutes;
};

// The configured notifications that apply to the player's league and have something to announce, trigger by trigger.
// `now` is the time service's.
std::vector<DueNotification> FindDueNotifications(const protomodel::player::Profile& profile,
                                                  const protomodel::config::Config& config, DateTime now);

}  // namespace game
