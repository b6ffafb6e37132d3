/*
 * Picks rewards by place from a map where each key is the last place of its tier and key 0 stands
 * for all other places.
 */
#include "protomodel/leaderboard/event_leaderboard_config.h"

#include "framework/logging/log_manager.h"

namespace protomodel::leaderboard {
namespace {

const game::LoggerOf<EventLeaderboardConfig> s_log;

}  // namespace

std::string EventLeaderboardConfig::GetAccumulateRewardsForPlaceRaw(int playerPlace) const {
  const Map<std::int32_t, Part<EventLeaderboardRewardConfig>>::Entry* tier = nullptr;
  // Compares every entry, so the order of keys doesn't matter: with 10, 0, 1 and 3, place 2 takes
  // 3.
  for (const auto& entry : rewardsByPlace)
    if (entry.first >= playerPlace && (!tier || entry.first < tier->first)) tier = &entry;
  if (tier) return tier->second->accumulatedRewards;

  if (const auto& others = rewardsByPlace.Get(0)) return others->accumulatedRewards;
  s_log.Error("[EventLeaderboardConfig::GetAccumulateRewardsForPlace] failed to find rewards for default place (0)");
  return {};
}

}  // namespace protomodel::leaderboard
