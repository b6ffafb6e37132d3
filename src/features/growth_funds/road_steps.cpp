/*
 * Builds the display model of one reward step, for the rating road and for a growth fund. Both
 * builders take the neighbouring steps as bounds, turn the player's progress into bar fractions
 * through WayOf, and derive the state of the two rewards from what is collected, open and reached.
 * The road's index has to name an existing step, while its neighbours may lie beyond the ends.
 */
#include "features/growth_funds/road_steps.h"

#include <algorithm>
#include <cstdint>

#include "framework/logging/log_manager.h"
#include "meta/config/growth_fund_reward.h"
#include "meta/items/item_parser.h"
#include "meta/rules/lists.h"
#include "platform/core/text.h"
#include "protomodel/growthfund/growthfund.proto.h"
#include "protomodel/leagues/league.proto.h"
#include "ui/items/item_facts.h"

namespace game::growth_funds {
namespace {

using protomodel::cards::Nation;
using protomodel::config::Config;
using protomodel::growthfund::GrowthFundReward;
using protomodel::growthfund::GrowthFundType;
using protomodel::player::Profile;

const LoggerOf<RoadStep> s_log;

// Equal or reversed bounds would divide by zero or turn the bar round, so they give a full or an
// empty part. Otherwise 150 between 100 and 300 gives 50 / 200 = 0.25, and values outside are held
// at 0 or 1.
float PartOf(std::int64_t value, std::int64_t from, std::int64_t to) {
  if (to <= from) return value >= to ? 1 : 0;
  return std::clamp(static_cast<float>(value - from) / static_cast<float>(to - from), 0.f, 1.f);
}

// First the stretch that leads up to the step, then the one after it: 300 with steps at 100, 200
// and 400 gives 1 and 0.5.
RoadStepModel::Way WayOf(std::int64_t value, std::int64_t previous, std::int64_t step, std::int64_t next) {
  return {PartOf(value, previous, step), PartOf(value, step, next)};
}

// The rating road's steps show their first reward.
Items ItemOfRoad(std::string_view reward, std::string_view textForUnreadable) {
  if (auto item = FirstItemOf(reward)) return {std::move(item)};
  // A blank reward is no error. After an unreadable one the step is still built, with the raw text
  // beside the empty list.
  if (!IsBlank(reward)) s_log.Error(textForUnreadable, reward);
  return {};
}

Items ItemsOfFund(std::string_view reward, const Config& config) {
  auto items = ItemParser::Parse(reward, config);
  if (items.empty() && !IsBlank(reward)) s_log.Error("GrowthFundReward could not parse items {0}", reward);
  return items;
}

}  // namespace

RoadStepModel StepOfRoad(const Profile& profile, const Config& config, int index) {
  const auto pointsAt = [&](int step) {
    // After the last step stands INT32_MAX, so the stretch beyond it stays almost empty.
    return step < 0 ? 0 : step < std::ssize(config.ratingRewards) ? config.ratingRewards[step]->points : INT32_MAX;
  };
  const auto& reward = *config.ratingRewards[index];
  const auto& leagues = profile.leagues.OrEmpty();
  const auto& fund = leagues.growthFund.OrEmpty();
  // Reached goes by the highest rating, units and progress below by the current one. After a fall
  // from 500 to 400 a step at 450 stays reached, but its units are locked.
  const bool isReached = reward.points <= profile.ratingTotalMax;
  const int rating = profile.RatingTotalCurrent();
  const std::string before = index > 0 ? config.ratingRewards[index - 1]->leagueId : protomodel::String();
  RoadStepModel step{
      .id = reward.id,
      .number = reward.points,
      .basic = {ItemOfRoad(reward.reward, "Could not parse item '{0}'"), reward.reward,
                RewardStateOf(IsListed(reward.id, leagues.collectedRatingRewards), true, isReached)},
      .premium = {ItemOfRoad(reward.growthFundReward, "Could not parse growth fund item '{0}'"),
                  reward.growthFundReward,
                  RewardStateOf(IsListed(reward.id, fund.collectedRewards), fund.activated, isReached)},
      .isReached = isReached,
      .now = WayOf(rating, pointsAt(index - 1), reward.points, pointsAt(index + 1)),
      .farthest = WayOf(profile.ratingTotalMax, pointsAt(index - 1), reward.points, pointsAt(index + 1)),
      .leagueId = reward.leagueId != before ? std::string(reward.leagueId) : "",
  };
  if (index > 0) step.unlocksUnitsOf = step.leagueId;
  step.areUnitsLocked = rating < reward.points;
  // With ascending points one step at most is marked: between 100 and 200 a rating of 150 marks
  // the step at 200, and a rating of 200 marks the next.
  if (rating >= pointsAt(index - 1) && rating < reward.points) step.progress = rating;
  return step;
}

// Steps are found by their place, and stand in the order of their points.
RoadStepModel StepOfFund(const Profile& profile, const Config& config, const std::string& fundId, Nation nation,
                         int index) {
  const auto& fund = *config.growthFunds.At(fundId);
  const auto& state = *profile.growthFunds.At(fundId);
  const auto rewardAt = [&](int step) -> const GrowthFundReward& {
    // A key without an entry gives an empty reward instead of failing.
    return fund.rewards.Get(std::to_string(GrowthFundRewardExt::GetRewardKeyFromIndex(step))).OrEmpty();
  };
  const auto& reward = rewardAt(index);
  const auto key = std::to_string(GrowthFundRewardExt::GetRewardKeyFromIndex(index));
  // Compared in the fund's own measure, which is levels for a nation; the bar below is measured in
  // experience.
  const bool isReached = reward.points <= state.progress;
  // A nation's points are its levels, and the player may have a part of the experience for the next one.
  const bool isNation = fund.type == GrowthFundType::Nation;
  const auto costOf = [&](int step) -> std::int64_t {
    if (step < 0) return 0;
    if (step >= std::ssize(fund.rewards)) return INT32_MAX;
    const int points = rewardAt(step).points;
    return isNation ? config.GetLevelExperienceCost(points) : points;
  };
  const std::int64_t progress = isNation ? profile.ExperienceByNation(nation) : state.progress;
  RoadStepModel step{
      .id = key,
      .number = reward.points,
      .basic = {ItemsOfFund(reward.basicReward, config), reward.basicReward,
                RewardStateOf(IsListed(key, state.collectedBasicRewards), true, isReached)},
      .premium = {ItemsOfFund(reward.premiumReward, config), reward.premiumReward,
                  RewardStateOf(IsListed(key, state.collectedPremiumRewards), state.isPremium, isReached)},
      .isReached = isReached,
      .now = WayOf(progress, costOf(index - 1), costOf(index), costOf(index + 1)),
  };
  // Unlike on the road, a progress of 0 marks no step.
  if (!isReached && progress >= costOf(index - 1) && progress > 0) step.progress = static_cast<int>(progress);
  return step;
}

}  // namespace game::growth_funds
