/*
 * Tells whether the daily reward is due, how long it still takes and what it holds, all from the
 * keeper in the profile. It changes nothing: whoever hands out the reward must update the keeper.
 */
#include "meta/rules/daily_rewards_ops.h"

#include <algorithm>

#include "meta/items/item_parser.h"
#include "meta/rules/daily_refresh.h"
#include "protomodel/config/config.h"
#include "protomodel/dailyrewards/dailyRewards.proto.h"
#include "protomodel/player/profile.h"

namespace game {

using protomodel::EndOf;
using protomodel::kDay;

bool DailyRewardsOps::IsDailyRewardsAvailable(const Profile& profile) {
  const auto& keeper = profile.dailyRewardsKeeper;
  // A negative timestamp never makes a reward due. Exactly one day after the timestamp, it is.
  return keeper && keeper->generationTimestamp >= 0 &&
         EndOf(keeper->generationTimestamp, kDay) <= protomodel::SynchronizedNow();
}

std::optional<Items> DailyRewardsOps::TryGetRewardItems(const Profile& profile, const Config& config) {
  const auto& keeper = profile.dailyRewardsKeeper;
  // After day 3 was collected this looks up day 4. The count doesn't wrap round to the first day.
  const auto* const reward = keeper ? config.dailyRewardByDays.Find(keeper->lastCollectedDay + 1) : nullptr;
  return reward ? std::optional(ItemParser::Parse(*reward, config)) : std::nullopt;
}

bool DailyRewardsOps::HasAvailableRewardToCollect(const Profile& profile, const Config& config) {
  return TryGetRewardItems(profile, config).has_value();
}

TimeSpan DailyRewardsOps::GetLeftTime(const protomodel::dailyRewards::DailyRewardsKeeper& keeper) {
  const auto left = EndOf(keeper.generationTimestamp, kDay) - protomodel::SynchronizedNow();
  // An overdue reward gives zero, not a negative time.
  return std::chrono::milliseconds(std::max<std::int64_t>(left, 0));
}

std::int64_t DailyRewardsOps::GetCurrentDate() { return MidnightOf(protomodel::SynchronizedNow()); }

}  // namespace game
