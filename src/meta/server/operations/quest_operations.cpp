/*
 * Carries out the player's quest, mail, daily reward and battle pass actions on the backend and
 * reads leaderboard statuses. An operation awaits its call, usually logs a refusal, tells
 * listeners and returns the outcome. Gains go through TakeRewards together with an ItemSource that
 * says where they came from; two operations build their rewards by hand, because they filter or
 * merge before announcing. Whether an event is raised only on success or after any answer differs
 * from one method to the next, so check it before reusing a pattern.
 */
#include "meta/server/operations/quest_operations.h"

#include "meta/items/item_parser.h"
#include "meta/server/operations/operation.h"
#include "net/calls/quest_calls.h"
#include "platform/core/text.h"
#include "protomodel/battlepass/battlePass.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/events/sprint.proto.h"
#include "protomodel/leaderboard/leaderboard.proto.h"
#include "protomodel/player/mail/mail.proto.h"
#include "protomodel/player/profile.h"

namespace game {
namespace {

using QuestInfo = ItemSource::QuestInfo;
using QuestType = ItemSource::QuestType;
using SourceType = ItemSource::SourceType;

const LoggerOf<RemoteServer> s_log;

ItemSource FromQuest(std::string questId, QuestType type) {
  return {.gainedSourceType = SourceType::Quest, .sourceQuestInfo = QuestInfo{std::move(questId), type}};
}

// Describes a battle pass gain by the pass in the profile at the time of the call. Operations call
// this after their await, so id and round are read from the profile as it is after the answer.
ItemSource FromBattlePass(SourceType type, int level, bool premium) {
  // The profile is held in a local because pass may refer into it.
  const auto profile = CurrentProfile();
  const auto& pass = profile->battlePass.OrEmpty();
  // The source counts rounds from one while reloadAmount starts at zero: a pass never reloaded
  // gives 1, one reloaded twice gives 3.
  return {.gainedSourceType = type,
          .sourceBPInfo = ItemSource::BattlePassInfo{pass.id, level, premium, pass.reloadAmount + 1}};
}

bool IsUnreadAdminMessage(const std::string& parcelId) {
  using protomodel::player::mail::ParcelType;
  const auto profile = CurrentProfile();
  // Searches the new parcels only. For an id that isn't among them the type of an empty parcel is
  // compared.
  return profile->mailbox.OrEmpty().new_.Get(parcelId).OrEmpty().type == ParcelType::AdminMessage;
}

}  // namespace

Task<Rewards<bool>> QuestOperations::TakeDailyQuestLootboxByIndex(int index) {
  const auto answer = co_await Ask(calls::TakeDailyQuestLootbox, index);
  if (answer.IsRefused()) s_log.Error("Unable to take daily quest lootbox {1}: {0}", answer->result, index);
  co_return TakeRewards(answer, {SourceType::DailyQuestMilestone});
}

Task<Rewards<bool>> QuestOperations::TakeDailyQuestReward(std::string questId) {
  const auto answer = co_await Ask(calls::TakeDailyQuestReward, questId);
  if (answer.IsRefused()) s_log.Error("Unable to take daily quest reward {1}: {0}", answer->result, questId);
  // Raised after a refusal or a missing answer too, and before the rewards are taken.
  MetaServer::Raise<DailyQuestRefreshedEvent>();
  co_return TakeRewards(answer, FromQuest(questId, QuestType::DailyQuest));
}

Task<> QuestOperations::MarkAllDailyQuestsAsOld() {
  co_await Ask(calls::MarkAllDailyQuestsAsOld);
  RaiseProfileChanged();
}

Task<Outcome<bool>> QuestOperations::RefreshDailyQuests() {
  const auto answer = co_await Ask(calls::RefreshDailyQuests);
  if (answer.IsRefused()) s_log.Error("Unable to refresh daily quests: {0}", answer->result);
  // Neither event is raised without success, so listeners aren't made to redraw quests that
  // haven't changed.
  if (!answer.IsSuccess()) co_return answer.Success();
  MetaServer::Raise<DailyQuestRefreshedEvent>();
  RaiseProfileChanged();
  co_return true;
}

Task<Outcome<std::optional<std::string>>> QuestOperations::SkipDailyQuest(std::string dailyQuestId) {
  const auto answer = co_await Ask(calls::SkipDailyQuest, dailyQuestId);
  if (answer.IsRefused()) s_log.Error("Unable to skip daily quest {1}: {0}", answer->result, dailyQuestId);
  // The verdict tells a refusal from a missing answer, which nullopt alone couldn't.
  if (!answer.IsSuccess()) co_return {std::nullopt, answer.verdict};
  MetaServer::Raise<DailyQuestRefreshedEvent>();
  RaiseProfileChanged();
  co_return {answer->newQuestId};
}

Task<Rewards<bool>> QuestOperations::TakeMarathonDayReward(int day) {
  const auto answer = co_await Ask(calls::TakeMarathonDayReward, day);
  if (answer.IsRefused()) s_log.Error("Unable to take a reward for {1} day of the marathon: {0}", answer->result, day);
  // A day's reward belongs to no quest, so the day itself stands as the quest's id, in text: day 3
  // gives "3" with QuestType::None.
  co_return TakeRewards(answer, {.gainedSourceType = SourceType::NewbieMarathon,
                                 .sourceQuestInfo = QuestInfo{std::to_string(day), QuestType::None}});
}

Task<Rewards<bool>> QuestOperations::TakeMarathonQuestReward(int day, std::string questId) {
  const auto answer = co_await Ask(calls::TakeMarathonQuestReward, day, questId);
  if (answer.IsRefused())
    s_log.Error("Unable to take a reward for the {1} of the {2} day of the marathon: {0}", answer->result, questId,
                day);
  // The source keeps the quest's id and type; the day goes only to the backend and the log.
  co_return TakeRewards(answer, FromQuest(questId, QuestType::NewbieMarathon));
}

Task<Rewards<bool>> QuestOperations::CollectDailyReward() {
  const auto answer = co_await Ask(calls::CollectDailyReward);
  if (answer.IsRefused()) s_log.Error("Unable to collect daily reward: {0}", answer->result);
  co_return TakeRewards(answer, {SourceType::DailyLogin});
}

Task<Rewards<bool>> QuestOperations::EmptyTheHornOfPlenty(bool adsViewed) {
  const auto answer = co_await Ask(calls::EmptyTheHornOfPlenty, adsViewed);
  if (answer.IsRefused()) s_log.Error("Unable to empty the horn of plenty: {0}", answer->result);
  co_return TakeRewards(answer, {SourceType::HornOfPlenty});
}

Task<Rewards<bool>> QuestOperations::MarkMailAsRead(std::string id) {
  const bool isAnnounced = IsUnreadAdminMessage(id);  // asked now: the call marks it as read
  const auto answer = co_await Ask(calls::MarkMailAsRead, id);
  if (answer.IsRefused()) s_log.Error("Unable to mark mail as read: {0}", answer->result);
  const Rewards<bool> rewards{answer.Success(), answer.Items()};
  RaiseProfileChanged();
  // The gain is announced only for an admin message that was still unread before the call. For
  // other mail the items come back in the result without an event, which is why the rewards are
  // put together here and not by TakeRewards.
  if (isAnnounced) RaiseItemsGained(rewards.items, {SourceType::AdminPanel});
  co_return rewards;
}

Task<Purchased> QuestOperations::PurchaseBattlePass(std::string passId, std::string productId, std::string receipt) {
  const auto store = MetaServer::GetCurrentStoreFromReceipt(receipt);
  const auto answer = co_await Ask(calls::PurchaseBattlePass, passId, productId, receipt, store);
  if (answer.IsRefused()) s_log.Warning("Unable to buy battle pass ({0}): {1}", answer->result, answer->cause);
  // Raised whatever the answer, because without one the purchase may still have gone through.
  RaiseProfileChanged();
  co_return ToPurchased(answer);
}

Task<Outcome<bool>> QuestOperations::BuyBattlePassLevel(int count) {
  const auto answer = co_await Ask(calls::BuyBattlePassLevel, count);
  if (answer.IsRefused()) s_log.Error("Unable to buy battle pass level: {0}", answer->result);
  RaiseProfileChanged();
  co_return answer.Success();
}

Task<Rewards<bool>> QuestOperations::TakeBattlePassReward(int level, bool premium) {
  const auto answer = co_await Ask(calls::TakeBattlePassReward, level, premium);
  if (answer.IsRefused()) s_log.Error("Unable to take battle pass reward: {0}", answer->result);
  co_return TakeRewards(answer, FromBattlePass(SourceType::BattlePass, level, premium));
}

Task<Rewards<bool>> QuestOperations::TakeAllBattlePassRewards() {
  const auto answer = co_await Ask(calls::TakeAllBattlePassRewards);
  if (answer.IsRefused()) s_log.Error("Unable to take all battle pass rewards: {0}", answer->result);
  // Several levels can give the same item. Merging comes before both the event and the return, so
  // listeners and the caller get the same list.
  const Rewards<bool> rewards{answer.Success(), ItemParser::MergeItems(answer.Items(), *CurrentConfig())};
  RaiseProfileChanged();
  // Read after the await, from the present profile, since the call itself takes no premium flag to
  // pass on.
  const bool isPremium = CurrentProfile()->battlePass.OrEmpty().purchased;
  // Level 0 stands for no single level, as the rewards come from several.
  RaiseItemsGained(rewards.items, FromBattlePass(SourceType::BattlePassAllRewards, 0, isPremium));
  co_return rewards;
}

Task<Rewards<bool>> QuestOperations::TakeWeeklyQuestReward(int weekIdx, std::string questId) {
  const auto answer = co_await Ask(calls::TakeWeeklyQuestReward, weekIdx, questId);
  if (answer.IsRefused()) s_log.Error("Unable to take weekly quest reward: {0}", answer->result);
  // The week goes only to the backend; the source is told by quest id and type.
  co_return TakeRewards(answer, FromQuest(questId, QuestType::WeeklyQuest));
}

Task<Outcome<bool>> QuestOperations::RefreshBattlePass() {
  const auto answer = co_await Ask(calls::RefreshBattlePass);
  if (answer.IsRefused()) s_log.Error("Unable to refresh battle pass: {0}", answer->result);
  RaiseProfileChanged();
  co_return answer.Success();
}

Task<> QuestOperations::MarkWeeklyQuestsAsOld() {
  // Tests for a missing answer, not for success, so a refusal isn't logged. The profile change
  // follows in either case.
  if (!co_await Ask(calls::MarkWeeklyQuestsAsOld))
    s_log.Error("[{0}:{1}] failed to receive response", "RemoteServer", "MarkWeeklyQuestsAsOld");
  RaiseProfileChanged();
}

// Checks every event before anything is sent: one unknown id, or one event without a leaderboard,
// ends the whole operation with nullopt and no request. An empty list passes the loop and is still
// asked about.
Task<std::optional<QuestOperations::LeaderboardStatuses>> QuestOperations::GetLeaderboardsStatuses(
    std::vector<std::string> sprintIds) {
  std::vector<std::string> leaderboards;
  // Held for the whole loop, because sprint may refer into it.
  const auto config = CurrentConfig();
  for (const auto& id : sprintIds) {
    const auto& sprint = config->sprintEvents.Get(id);
    if (!sprint) {
      s_log.Error("Sprint config for id {0} not found", id);
      co_return std::nullopt;
    }
    if (IsBlank(sprint->leaderboardId)) {
      s_log.Error("Sprint config {0} does not contain leaderboard", id);
      co_return std::nullopt;
    }
    // The backend is asked by the pair: leaderboard "top" of event "run1" becomes "top|run1".
    // Callers need the same form to find a status in the returned map.
    leaderboards.push_back(sprint->leaderboardId + "|" + sprint->id);
  }
  const auto answer = co_await Ask(calls::GetLeaderboardsStatuses, {leaderboards.begin(), leaderboards.end()});
  // A missing answer and a bad event id both end in nullopt; only the log, which has an entry for
  // the latter, tells them apart.
  if (!answer) co_return std::nullopt;
  co_return std::move(answer->statuses);
}

}  // namespace game
