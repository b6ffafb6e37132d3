/*
 * Sells growth funds and pays out their rewards, for the rating road's own fund as well as for the
 * configured ones. StepsOf brings both kinds into one list of steps, on which collecting one
 * reward and collecting all of them work alike. Each step refers to the list in the profile where
 * its collection is noted, so taking a reward shows at once in later checks. Steps also point into
 * the configuration and must not outlive it or the profile. A purchase first activates the fund
 * and then books the payment.
 */
#include <algorithm>

#include "backend/answers.h"
#include "backend/rewards.h"
#include "backend/store_purchases.h"
#include "meta/rules/league_ops.h"
#include "meta/rules/lists.h"
#include "net/calls/shop_calls.h"
#include "protomodel/growthfund/growthfund.proto.h"
#include "protomodel/leagues/league.proto.h"

namespace game {
namespace {

using namespace protomodel::rpc;

// One reward of a fund, whichever kind of fund that is.
struct Step {
  // A view of the configuration's text. Empty if this step has nothing to give.
  std::string_view reward;
  bool isReached;
  bool isPaidFor;
  // A reference into the profile, so Take can write through a const step. The two flags above are
  // fixed when the list is built.
  std::vector<protomodel::String>& collected;
  std::string_view id;
};

// The rating road's own fund has no id of its own here; shops call it GrowthFund.
bool IsRoadFund(std::string_view fundId) { return fundId.empty() || fundId == GrowthFundItem::GrowthFundId; }

// Empty for a fund that the profile or the configuration lacks. The road's branch creates its
// state in the profile if there is none.
std::vector<Step> StepsOf(std::string_view fundId, const Config& config, Profile& profile) {
  std::vector<Step> steps;
  if (IsRoadFund(fundId)) {
    auto& fund = profile.leagues.Set().growthFund.Set();
    for (const auto& reward : config.ratingRewards)
      steps.push_back({reward->growthFundReward, reward->points <= profile.ratingTotalMax, fund.activated,
                       fund.collectedRewards, reward->id});
    return steps;
  }
  auto* const found = profile.growthFunds.Find(fundId);
  const auto& fundConfig = config.growthFunds.Get(fundId);
  if (!found || !fundConfig) return steps;
  auto& fund = found->Set();
  // Each key yields two steps in a row with the same id, basic before premium, and Collect relies
  // on that order. With a progress of 10, rewards at 10 points are reached and those at 11 aren't.
  for (const auto& [key, reward] : fundConfig->rewards) {
    const bool isReached = reward->points <= fund.progress;
    steps.push_back({reward->basicReward, isReached, true, fund.collectedBasicRewards, key});
    steps.push_back({reward->premiumReward, isReached, fund.isPremium, fund.collectedPremiumRewards, key});
  }
  return steps;
}

bool IsReady(const Step& step) {
  return !step.reward.empty() && step.isReached && step.isPaidFor && !IsListed(step.id, step.collected);
}

// Checks nothing itself: callers must have asked IsReady, or a reward could be granted twice.
void Take(const Step& step, const Config& config, Profile& profile, ItemTokens& addedItems) {
  step.collected.emplace_back(step.id);
  std::ranges::move(Grant(step.reward, config, profile), std::back_inserter(addedItems));
}

CollectGrowthFundRewardResponse::Result Collect(const CollectGrowthFundRewardRequest& request, const Config& config,
                                                Profile& profile, ItemTokens& addedItems) {
  using Result = CollectGrowthFundRewardResponse::Result;
  const auto steps = StepsOf(request.fundId, config, profile);
  // A fund lists the free reward of each step before the premium one. The road's own fund has no free ones.
  const bool isSecond = request.isPremium && !IsRoadFund(request.fundId);
  // Finds the first step with the id, which is the basic one in a configured fund. For keys a and
  // b the steps are a, a, b, b: asking for b's premium reward finds index 2 and moves on to 3.
  auto step = std::ranges::find(steps, std::string_view(request.rewardId), &Step::id);
  if (step == steps.end()) return Result::NotFound;
  if (isSecond) ++step;
  if (!step->isPaidFor) return Result::GrowthFundNotPurchased;
  if (IsListed(step->id, step->collected)) return Result::AlreadyCollected;
  // Payment and earlier collection have been ruled out, so what fails here isn't reached yet or
  // has no reward.
  if (!IsReady(*step)) return Result::NotAvailable;
  Take(*step, config, profile, addedItems);
  return Result::Success;
}

PurchaseGrowthFundResponse::Result Purchase(const PurchaseGrowthFundRequest& request,
                                            const std::optional<StorePayment>& payment, const Config& config,
                                            Profile& profile) {
  using Result = PurchaseGrowthFundResponse::Result;
  const bool isRoadFund = IsRoadFund(request.fundId);
  auto* fund = profile.growthFunds.Find(request.fundId);
  // The request may name the fund by its id alone or with the prefix that shop items have.
  if (!fund)
    for (auto& [id, state] : profile.growthFunds)
      if (std::string(GrowthFundItem::GrowthFundPrefix) + id == std::string_view(request.fundId)) fund = &state;
  // The road's fund needs no entry, hence its test comes first here and below, and the null
  // pointer is never followed.
  if (!isRoadFund && (!fund || !config.growthFunds.Find((*fund)->id))) return Result::WrongProduct;
  const std::string productId =
      isRoadFund ? config.growthFund.OrEmpty().productId : config.growthFunds.Get((*fund)->id).OrEmpty().productId;
  if (!IsFor(productId, payment)) return payment ? Result::WrongProduct : Result::FailedToValidate;
  // Activation comes before booking, so a payment that activates nothing isn't booked.
  if (!(isRoadFund ? LeagueOps::ActivateGrowthFund(profile) : LeagueOps::ActivateGrowthFund(&fund->Set())))
    return Result::Failed;  // another payment has been applied
  BookPayment(*payment, isRoadFund ? GrowthFundItem::GrowthFundId : std::string_view(request.fundId), {}, config,
              profile);
  return Result::Success;
}

}  // namespace

void AddFundAnswers(const Config& config, Answers& answers) {
  OnPurchase(answers, calls::PurchaseGrowthFund,
             [&config](Profile& profile, const auto& request, const auto& payment, const auto&) {
               return Purchase(request, payment, config, profile);
             });
  answers.On(calls::CollectGrowthFundReward, [&config](Player& player, const auto& request, auto& response) {
    return Collect(request, config, player.profile, response.addedItems);
  });
  answers.On(calls::CollectAllGrowthFundRewards, [&config](Player& player, const auto& request, auto& response) {
    using Result = CollectAllGrowthFundRewardsResponse::Result;
    // Built once for the whole call. Since the steps share the profile's lists, each Take counts
    // for the checks after it.
    const auto steps = StepsOf(request.fundId, config, player.profile);
    if (steps.empty()) return Result::Failed;  // there is no such fund
    // What is ready may bring only things that the player has already.
    const bool isAnyReady = std::ranges::any_of(steps, IsReady);
    for (const auto& step : steps)
      if (IsReady(step)) Take(step, config, player.profile, response.addedItems);
    if (isAnyReady) return Result::Success;
    // Nothing was ready. Which refusal it is depends on payment alone: one unpaid step is enough
    // for the second.
    return std::ranges::all_of(steps, &Step::isPaidFor) ? Result::AlreadyCollectedAll : Result::GrowthFundNotPurchased;
  });
}

}  // namespace game
