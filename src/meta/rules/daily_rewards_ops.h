// The reward for logging in on another day.
#pragma once

#include <cstdint>
#include <optional>

#include "meta/items/item.h"
#include "meta/rules/messages.h"
#include "platform/core/date_time.h"

namespace protomodel::dailyRewards {
struct DailyRewardsKeeper;
}

namespace game {

class DailyRewardsOps {
 public:
  // Whether a whole day has passed since the last reward's day began.
  static bool IsDailyRewardsAvailable(const Profile& profile);
  // Returns the items of the next reward, due or not. There is none after the last configured day.
  static std::optional<Items> TryGetRewardItems(const Profile& profile, const Config& config);
  static bool HasAvailableRewardToCollect(const Profile& profile, const Config& config);

  static TimeSpan GetLeftTime(const protomodel::dailyRewards::DailyRewardsKeeper& keeper);
  static std::int64_t GetCurrentDate();  // today's midnight UTC, in Unix milliseconds
};

}  // namespace game
