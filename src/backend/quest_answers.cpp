/*
 * Answers the calls about daily quests, the marathon, daily rewards, the horn of plenty and mail.
 * Quest, marathon and daily rewards are noted as taken in the profile before Grant hands them out,
 * and what it returns goes into addedItems. Emptying the horn likewise restarts its clocks before
 * the goods are granted. Mail leaves its bookkeeping to MailOps. The handlers keep config by
 * reference, so it must outlive the answers.
 */
#include "backend/answers.h"
#include "backend/rewards.h"
#include "meta/items/amounts.h"
#include "meta/items/item_parser.h"
#include "meta/rules/daily_quest_ops.h"
#include "meta/rules/daily_rewards_ops.h"
#include "meta/rules/lists.h"
#include "meta/rules/mail_ops.h"
#include "meta/rules/marathon.h"
#include "net/calls/quest_calls.h"
#include "protomodel/clock.h"
#include "protomodel/dailyrewards/dailyRewards.proto.h"
#include "protomodel/events/marathon.proto.h"
#include "protomodel/player/inventory/horn_of_plenty.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/mail/mail.proto.h"
#include "protomodel/quest/daily_quests_session.h"
#include "protomodel/quest/quest_progression.h"
#include "protomodel/subscription/subscription.proto.h"

namespace game {
namespace {

using namespace protomodel::rpc;
using protomodel::quest::RewardState;

void AddDailyQuests(const Config& config, Answers& answers) {
  answers.On(calls::TakeDailyQuestLootbox, [&config](Player& player, const auto& request, auto& response) {
    using Result = TakeDailyQuestLootboxResponse::Result;
    // The handlers of daily quests count on the player having a session by now.
    auto& session = *player.profile.dailyQuestsSession;
    const auto& lootboxes = config.dailyQuestSessionReward;
    // The index comes from the request and is cast to an unsigned type below, where -1 would
    // become huge. With three lootboxes 0 to 2 pass, and 3 is refused.
    if (request.index < 0 || request.index >= static_cast<int>(lootboxes.size())) return Result::NoSuchIndex;
    const auto state = session.GetRewardStateByIndex(request.index, config);
    // Only a ready lootbox goes on. Of the others, a taken one gets its own result, and any other
    // state is a plain failure.
    if (state != RewardState::ReadyToTake) return state == RewardState::Taken ? Result::AlreadyTaken : Result::Failed;
    session.takenLootboxes.push_back(request.index);
    response.addedItems =
        Grant(lootboxes[static_cast<std::size_t>(request.index)]->rewardItemId, config, player.profile);
    return Result::Success;
  });
  answers.On(calls::TakeDailyQuestReward, [&config](Player& player, const auto& request, auto& response) {
    using Result = TakeDailyQuestRewardResponse::Result;
    auto& session = *player.profile.dailyQuestsSession;
    const auto* const quest = session.quests.Find(request.id);
    if (!quest) return Result::NoSuchQuest;
    const bool isReady = session.IsQuestReadyToTakeReward(request.id, player.profile, config);
    if (!AddOnce(request.id, session.takenRewardQuests)) return Result::AlreadyTaken;
    if (!isReady) return Result::Failed;
    response.addedItems = Grant((*quest)->reward, config, player.profile);
    return Result::Success;
  });
  answers.On(calls::MarkAllDailyQuestsAsOld, [](Player& player, const auto&...) {
    for (auto& [id, quest] : player.profile.dailyQuestsSession->quests) quest->isNew = false;
    return true;
  });
  answers.On(calls::RefreshDailyQuests, [](const auto&...) { return true; });  // Every call catches up.
  answers.On(calls::SkipDailyQuest, [&config](Player& player, const auto& request, auto& response) {
    using Result = SkipDailyQuestResponse::Result;
    auto& session = *player.profile.dailyQuestsSession;
    // The quest must be in the player's session and still be configured, or there is nothing to
    // skip.
    if (!session.quests.Find(request.id) || !config.dailyQuests.Find(request.id)) return Result::NoSuchQuest;
    const bool isSubscriber = player.profile.GetSubscriptionStatus(Now(), false);
    if (!session.CanBeSkipped(request.id, isSubscriber, config)) return Result::Failed;
    // Otherwise a player could take the reward and then swap the quest for a fresh one with
    // another reward.
    if (IsListed(request.id, session.takenRewardQuests)) return Result::Failed;
    // Made while the old quest is still in the session, so the generator sees the profile as it
    // was before the skip.
    auto replacement = DailyQuestOps::GenerateQuestProgression(player.profile, config, request.id);
    // The id is read before the replacement is moved into the session.
    response.newQuestId = replacement.questId;
    // Removing comes before setting. Were both ids the same, the other order would delete the new
    // quest.
    session.quests.Remove(request.id);
    session.quests.Set(response.newQuestId, std::move(replacement));
    DailyQuestProgressChecker::CheckProfileStateNeedEvent(player.profile, config);
    // Counted only here, so a refused skip leaves the count as it was.
    ++session.skipQuestCount;
    return Result::Success;
  });
}

// Returns null when there is no such day, or when it isn't open yet.
protomodel::events::MarathonDay* FindOpenDay(int day, const Config& config, Profile& profile) {
  // Days that have passed stay open: on day 3 a request for 2 or 3 finds its day, while 4 gives
  // null. The result points into the profile, so what a handler changes through it is kept.
  auto* const found = profile.marathon.Set().days.Find(day);
  return found && day <= Quests::Marathon::CalculateDayNumber(profile, config) ? &**found : nullptr;
}

void AddMarathon(const Config& config, Answers& answers) {
  answers.On(calls::TakeMarathonQuestReward, [&config](Player& player, const auto& request, auto& response) {
    using Result = TakeMarathonQuestRewardResponse::Result;
    auto* const day = FindOpenDay(request.day, config, player.profile);
    if (!day) return Result::NoSuchDay;
    const auto& quest = day->quests.Get(request.id);
    if (!quest) return Result::NoSuchQuest;
    // An unfinished quest is turned away before it is noted, so that it can still be rewarded once
    // it is complete.
    if (!quest->isComplete) return Result::Failed;
    if (!AddOnce(request.id, day->rewardedQuests)) return Result::AlreadyTaken;
    response.addedItems = Grant(quest->reward, config, player.profile);
    return Result::Success;
  });
  answers.On(calls::TakeMarathonDayReward, [&config](Player& player, const auto& request, auto& response) {
    using Result = TakeMarathonDayRewardResponse::Result;
    auto* const day = FindOpenDay(request.day, config, player.profile);
    const auto& settings = config.marathonDays.Get(request.day);
    if (!day || !settings) return Result::NoSuchDay;  // While it isn't configured, nobody knows its reward.
    if (day->completed) return Result::AlreadyTaken;
    // Comparing the counts is enough, because the handler above lists a quest only once. With
    // three of four quests rewarded the day isn't ready. Completing the quests doesn't suffice:
    // their rewards must have been taken.
    if (day->rewardedQuests.size() < day->quests.size()) return Result::NotReady;
    day->completed = true;
    response.addedItems = Grant(settings->reward, config, player.profile);
    return Result::Success;
  });
}

// An ad doubles the coins. Subscribers get tokens too, which gather on a clock of their own.
std::string EmptyHorn(const Config& config, Profile& profile, bool isDoubled) {
  auto& inventory = profile.inventory.Set();
  auto& horn = inventory.hornOfPlenty.Set();
  // The league is the one noted when the horn was last emptied, so a rise since then doesn't
  // change what has gathered.
  const auto coins =
      Scale(config.hornOfPlentyLeagues.Get(horn.leagueIdx).OrEmpty().soft, inventory.GetHornOfPlentyProgress(config));
  // With 120 coins this gives "Coins#120", or "Coins#240" after an ad. Zero coins leave the text
  // empty, so that the checks for emptiness below work.
  std::string contents = coins > 0 ? "Coins#" + std::to_string(isDoubled ? 2 * coins : coins) : "";
  // Without a subscription the bonus clock restarts at every emptying, so whoever subscribes later
  // gets no tokens for the time before the last one.
  std::int64_t bonusSince = Now();
  if (profile.GetSubscriptionStatus(Now(), false)) {
    // The progress is reckoned from the horn's refreshed time. A copy with the bonus time in that
    // place lets the same method serve the second clock.
    auto bonus = inventory;
    bonus.hornOfPlenty->refreshed = horn.refreshedSubscriptionBonus;
    const std::int64_t most = config.subscriptionSettings.OrEmpty().hornOfPlentyBonusHard;
    const auto tokens = Scale(most, bonus.GetHornOfPlentyProgress(config));
    if (tokens > 0) contents += (contents.empty() ? "Tokens#" : ",Tokens#") + std::to_string(tokens);
    // The clock moves on only by the time that the paid tokens took. If 10 tokens fill in 600
    // minutes and 3 are paid, it moves by 180 minutes, and the rest counts for the next token. A
    // full bonus restarts from now, as nothing gathers beyond it. When most and tokens are both 0
    // the branch is skipped, and with it a division by zero.
    if (tokens < most)  // A part of one goes on gathering.
      bonusSince = horn.refreshedSubscriptionBonus +
                   tokens * config.common.OrEmpty().hornOfPlentyFillingMinutes * protomodel::kMinute / most;
  }
  // Leaves before any clock is touched, so that calling too early costs no progress.
  if (contents.empty()) return contents;
  horn.refreshed = Now();
  horn.refreshedSubscriptionBonus = bonusSince;
  // The present league is noted for the next filling.
  horn.leagueIdx = profile.LeagueIdx(config);
  return contents;
}

}  // namespace

void AddQuestAnswers(const Config& config, Answers& answers) {
  AddDailyQuests(config, answers);
  AddMarathon(config, answers);

  answers.On(calls::CollectDailyReward, [&config](Player& player, const auto&, auto& response) {
    using Result = CollectDailyRewardResponse::Result;
    if (!DailyRewardsOps::HasAvailableRewardToCollect(player.profile, config)) return Result::Failed;
    if (!DailyRewardsOps::IsDailyRewardsAvailable(player.profile)) return Result::NotReady;
    auto& keeper = *player.profile.dailyRewardsKeeper;
    keeper.generationTimestamp = DailyRewardsOps::GetCurrentDate();
    // The day is counted up before the lookup: after day 2 it becomes 3, and the reward under 3 is
    // granted.
    response.addedItems = Grant(config.dailyRewardByDays.At(++keeper.lastCollectedDay), config, player.profile);
    return Result::Success;
  });
  answers.On(calls::EmptyTheHornOfPlenty, [&config](Player& player, const auto& request, auto& response) {
    const std::string contents = EmptyHorn(config, player.profile, request.adsViewed);
    if (contents.empty()) return false;
    // The clocks have been restarted by now, so these contents exist only in this text and must be
    // granted here.
    response.addedItems = Grant(contents, config, player.profile);
    return true;
  });
  answers.On(calls::MarkMailAsRead, [&config](Player& player, const auto& request, auto& response) {
    // The goods of an applied parcel are in the profile already: it only tells of them.
    auto* const parcel = player.profile.mailbox.Set().new_.Find(request.id);
    if (parcel && (*parcel)->applied) (*parcel)->items = "";
    // Copied, because it is still needed after MarkAsRead, which may change the mailbox. An
    // unknown id gives an empty reward and goes on to MarkAsRead, which decides the result.
    const std::string reward = parcel ? std::string((*parcel)->items) : "";
    // What the configuration has no longer may be in a later one again. Until then the parcel waits.
    if (!reward.empty() && ItemParser::Parse(reward, config).empty()) return MarkMailAsReadResponse::Result::Failed;
    // Set up before the mail changes the profile, and asked for its report only after the
    // lootboxes are counted.
    Gains gains(player.profile, config);
    const auto [result, items] = MailOps::MarkAsRead(request.id, player.profile, config);
    CountLootboxes(reward, config, player.profile);
    response.addedItems = gains.Report(items);
    return result;
  });
}

}  // namespace game
