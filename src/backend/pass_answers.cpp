/*
 * Connects the calls about the battle pass with BattlePassOps, which decides and changes the
 * profile. What is added here is the bookkeeping around it: payments, counted lootboxes and the
 * items reported to the client. Where rewards are taken, the state before is noted first, then the
 * operation runs, and then the difference is counted and reported. The handlers keep a reference
 * to the config, so it must outlive the answers.
 */
#include "backend/answers.h"
#include "backend/pass_sales.h"
#include "backend/rewards.h"
#include "backend/store_purchases.h"
#include "meta/rules/battle_pass_ops.h"
#include "net/calls/quest_calls.h"

namespace game {
namespace {

using namespace protomodel::rpc;

// Checks come first and changes last: a payment that doesn't fit or a purchase that can't be
// prepared returns before a pass is given or a payment booked.
PurchaseBattlePassResponse::Result Purchase(const PurchaseBattlePassRequest& request,
                                            const std::optional<StorePayment>& payment, const Config& config,
                                            Profile& profile) {
  using Result = PurchaseBattlePassResponse::Result;
  // The payment is optional, and its use further down relies on this check having turned away a
  // missing one.
  if (!IsFor(request.productId, payment)) return Result::FailedToValidate;
  const auto result = BattlePassOps::PreparePurchase(profile, config, request.passId, request.productId);
  if (result == Result::AlreadyApplied) return Result::Failed;  // another payment has been applied
  if (result != Result::Success) return result;
  const auto& season = *config.battlePasses.At(request.passId);
  // The last kind takes whatever is neither of the other two products, so it relies on
  // PreparePurchase having refused products that aren't of this season.
  GivePass(request.productId == season.productId         ? PassKind::Normal
           : request.productId == season.superbProductId ? PassKind::Superb
                                                         : PassKind::Advanced,
           config, profile);
  BookPayment(*payment, request.passId, {}, config, profile);
  return result;
}

// Counts the lootboxes among the rewards that have been taken since the pass was as given.
void CountLootboxesSince(const protomodel::battlepass::BattlePass& before, const Config& config, Profile& profile) {
  // Goes through the levels of the season and compares the free and the premium reward separately.
  // If level 3 had only its free reward taken before and has both now, only the premium one is
  // counted. A pass without a configured season counts nothing.
  for (const auto& [level, block] : config.battlePasses.Get(before.id).OrEmpty().blocks) {
    const auto& was = before.blocks.Get(level).OrEmpty();
    const auto& is = profile.battlePass.OrEmpty().blocks.Get(level).OrEmpty();
    if (is.rewardClaimed && !was.rewardClaimed) CountLootboxes(block->reward, config, profile);
    if (is.rewardPremiumClaimed && !was.rewardPremiumClaimed) CountLootboxes(block->rewardPremium, config, profile);
  }
}

}  // namespace

void AddPassAnswers(const Config& config, Answers& answers) {
  OnPurchase(answers, calls::PurchaseBattlePass,
             [&config](Profile& profile, const auto& request, const auto& payment, const auto&) {
               return Purchase(request, payment, config, profile);
             });
  answers.On(calls::BuyBattlePassLevel, [&config](Player& player, const auto& request, const auto&) {
    return BattlePassOps::AddPassLevels(player.profile, config, request.count, false);
  });
  answers.On(calls::RefreshBattlePass,
             [&config](Player& player, const auto&...) { return BattlePassOps::Refresh(player.profile, config); });

  answers.On(calls::TakeBattlePassReward, [&config](Player& player, const auto& request, auto& response) {
    Gains gains(player.profile, config);
    // Has to be an object of its own and not a reference, since the next call changes the pass
    // that it is compared with.
    const auto before = player.profile.battlePass.OrEmpty();
    const auto [items, result] = BattlePassOps::GetBlockReward(player.profile, config, request.level, request.premium);
    // Needs no look at the result: a refused claim that marks no reward as taken adds nothing.
    CountLootboxesSince(before, config, player.profile);
    response.addedItems = gains.Report(items);
    return result;
  });
  answers.On(calls::TakeAllBattlePassRewards, [&config](Player& player, const auto&, auto& response) {
    using Result = TakeAllBattlePassRewardsResponse::Result;
    const auto season = BattlePassOps::GetConfig(config, player.profile.battlePass.OrEmpty().id);
    // Must come before the pass is dereferenced below.
    if (!season) return Result::Failed;
    Gains gains(player.profile, config);
    const auto before = *player.profile.battlePass;
    const auto items = BattlePassOps::TakeAllAvailableBattlePassRewards(player.profile, *season, config);
    CountLootboxesSince(before, config, player.profile);
    response.addedItems = gains.Report(items);
    // Nothing to take is told as AlreadyTaken, also when no level has been reached yet.
    return items.empty() ? Result::AlreadyTaken : Result::Success;
  });

  answers.On(calls::TakeWeeklyQuestReward, [&config](Player& player, const auto& request, auto& response) {
    Gains gains(player.profile, config);
    const auto [items, result] =
        BattlePassOps::GetQuestReward(player.profile, config, request.weekIdx, request.questId);
    // A refused claim leaves here, before the quest is noted as completed and with no items in the
    // response.
    if (result != TakeWeeklyQuestRewardResponse::Result::Success) return result;
    auto& week = *player.profile.battlePass->weeks.At(request.weekIdx);
    week.completedQuests.push_back(request.questId);
    // The reward is known from the quest itself, so no comparison with an earlier state is needed,
    // unlike for the levels.
    CountLootboxes(week.quests.At(request.questId)->reward, config, player.profile);
    response.addedItems = gains.Report(items);
    return result;
  });
  answers.On(calls::MarkWeeklyQuestsAsOld, [&config](Player& player, const auto&...) {
    BattlePassOps::MarkWeeklyQuestsAsOld(player.profile, config);
    return true;
  });
}

}  // namespace game
