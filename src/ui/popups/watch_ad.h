// Shows an ad for which the backend pays. It hears of that from the ad's service, and sends the new profile.
#pragma once

#include <functional>

#include "platform/core/cancellation.h"
#include "platform/tasks/task.h"
#include "services/ads/ads_manager.h"

namespace game {

// Covers the interface until the backend has paid, 10 s at most, and tells the player when the ad couldn't be shown.
// Any new profile counts as paid, unless the caller knows better. False if the ad wasn't watched.
Task<bool> WatchAd(WatchAdParams ad, CancellationToken token, std::function<bool()> isPaid = {});

}  // namespace game
