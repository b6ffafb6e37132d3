/*
 * Counts rewards waiting on the rating road, finds the next goal, switches growth funds on, and
 * computes rating changes after a match. The road and its fund share one list of rewards in the
 * config but keep separate lists of collected ids in the profile. Only the first
 * ActivateGrowthFund creates records that are absent, and the rating changes are returned for the
 * caller to apply.
 */
#include "meta/rules/league_ops.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "meta/items/item.h"
#include "meta/rules/lists.h"
#include "platform/core/text.h"
#include "protomodel/config/config.h"
#include "protomodel/growthfund/growthfund.proto.h"
#include "protomodel/leagues/league.proto.h"
#include "protomodel/player/profile.h"

namespace game {
namespace {

// Reached is judged by ratingTotalMax, so a later drop in rating takes no reward away. For the
// fund, rewards without a fund part are left out.
int CountWaiting(const std::vector<protomodel::String>& collected, const Profile& profile, const Config& config,
                 bool isOfFund) {
  return static_cast<int>(std::ranges::count_if(config.ratingRewards, [&](const auto& reward) {
    return reward->points <= profile.ratingTotalMax && !IsListed(reward->id, collected) &&
           !(isOfFund && IsBlank(reward->growthFundReward));
  }));
}

}  // namespace

int LeagueOps::GetRewardsAmount(const Profile& profile, const Config& config) {
  return CountWaiting(profile.leagues.OrEmpty().collectedRatingRewards, profile, config, false);
}

// A reached reward counts twice when both its own part and its fund part are uncollected. The fund
// adds nothing until it is activated.
int LeagueOps::GetAllRatingRewardsAmount(const Profile& profile, const Config& config) {
  const auto& fund = profile.leagues.OrEmpty().growthFund.OrEmpty();
  return GetRewardsAmount(profile, config) +
         (fund.activated ? CountWaiting(fund.collectedRewards, profile, config, true) : 0);
}

std::shared_ptr<const protomodel::leagues::RatingReward> LeagueOps::GetNextRatingReward(const Profile& profile,
                                                                                        const Config& config) {
  const int index = config.GetNextRatingRewardIndex(profile.ratingTotalMax);
  return index < 0 ? nullptr : config.ratingRewards[static_cast<std::size_t>(index)].Hold();
}

int LeagueOps::GetRatingGoal(int rating, const Config& config) {
  const int next = config.GetNextRatingRewardIndex(rating);
  // Past the end of the road the index can still name the last reward. With that one at 400 and a
  // rating of 500, the maximum keeps the goal at 500.
  return next < 0 ? rating : std::max(rating, config.ratingRewards[static_cast<std::size_t>(next)]->points);
}

bool LeagueOps::ActivateGrowthFund(Profile& profile) {
  // exchange hands back the old flag, so only the first call returns true.
  return !std::exchange(profile.leagues.Set().growthFund.Set().activated, true);
}

bool LeagueOps::ActivateGrowthFund(protomodel::growthfund::GrowthFund* fund) {
  return fund && !std::exchange(fund->isPremium, true);
}

// The item is matched by the fund's key in the config, ignoring case, but the player's own fund is
// looked up by the fund's id.
std::optional<LeagueOps::FoundFund> LeagueOps::TryGetFundByItem(std::string_view itemId, const Config& config,
                                                                const Profile& profile) {
  for (const auto& [key, fund] : config.growthFunds)
    if (EqualIgnoringCase(std::string(GrowthFundItem::GrowthFundPrefix) + key, itemId))
      return FoundFund{fund.Hold(), profile.growthFunds.Get(fund->id).Hold()};
  return std::nullopt;
}

EloRating::Changes EloRating::Calculate(int winnerRating, int looserRating, int coefficient, bool draw) {
  // The parameters are doubles so that the division by 400 keeps its fraction.
  const auto expectedScore = [](double own, double other) { return 1 / (1 + std::pow(10, (other - own) / 400)); };
  // Gains round up and losses down: at 2000 against 1000 with a coefficient of 32, the expected
  // win is worth about 0.1 and still moves both by 1. In a draw at 1400 against 1000 the first
  // gets -13 and the second 13.
  const auto gain = std::ceil(coefficient * ((draw ? 0.5 : 1) - expectedScore(winnerRating, looserRating)));
  const auto loss = std::floor(coefficient * ((draw ? 0.5 : 0) - expectedScore(looserRating, winnerRating)));
  // A loser with 10 points who should lose 16 loses 10.
  return {static_cast<int>(gain), static_cast<int>(std::max(loss, -static_cast<double>(std::max(looserRating, 0))))};
}

}  // namespace game
