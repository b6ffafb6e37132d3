// Daily quests and the newbie marathon, daily rewards and mail, the battle pass, leaderboards.
#pragma once

#include "net/calls/service_call.h"
#include "protomodel/rpc/rpc.proto.h"

namespace game::calls {

using namespace protomodel::rpc;  // NOLINT: rows name little else

// The lootbox is chosen by index, but the reward of a quest by its id.
constexpr auto TakeDailyQuestLootbox =
    Call<TakeDailyQuestLootboxResponse, &TakeDailyQuestLootboxRequest::index>(RpcMethod::TakeDailyQuestLootbox);
constexpr auto TakeDailyQuestReward =
    Call<TakeDailyQuestRewardResponse, &TakeDailyQuestRewardRequest::id>(RpcMethod::TakeDailyQuestReward);
constexpr auto MarkAllDailyQuestsAsOld =
    Call<MarkAllDailyQuestsAsOldResponse, MarkAllDailyQuestsAsOldRequest>(RpcMethod::MarkAllDailyQuestsAsOld);
// Refreshing names its request class, since callers set nothing; skipping needs the id of one
// quest.
constexpr auto RefreshDailyQuests =
    Call<RefreshDailyQuestsResponse, RefreshDailyQuestsRequest>(RpcMethod::RefreshDailyQuests);
constexpr auto SkipDailyQuest = Call<SkipDailyQuestResponse, &SkipDailyQuestRequest::id>(RpcMethod::SkipDailyQuest);
constexpr auto TakeMarathonDayReward =
    Call<TakeMarathonDayRewardResponse, &TakeMarathonDayRewardRequest::day>(RpcMethod::TakeMarathonDayReward);
// The day goes before the quest's id. TakeMarathonDayReward, for the day as a whole, takes the day
// alone.
constexpr auto TakeMarathonQuestReward =
    Call<TakeMarathonQuestRewardResponse, &TakeMarathonQuestRewardRequest::day, &TakeMarathonQuestRewardRequest::id>(
        RpcMethod::TakeMarathonQuestReward);

// Only a success brings a new profile here and in MarkMailAsRead; EmptyTheHornOfPlenty between
// them keeps the default and takes it from a refusal, too.
constexpr auto CollectDailyReward =
    Call<CollectDailyRewardResponse, CollectDailyRewardRequest>(RpcMethod::CollectDailyReward).WithProfileOfSuccess();
constexpr auto EmptyTheHornOfPlenty =
    Call<EmptyTheHornOfPlentyResponse, &EmptyTheHornOfPlentyRequest::adsViewed>(RpcMethod::EmptyTheHornOfPlenty);
constexpr auto MarkMailAsRead =
    Call<MarkMailAsReadResponse, &MarkMailAsReadRequest::id>(RpcMethod::MarkMailAsRead).WithProfileOfSuccess();

// Four values in a fixed order: the pass, the product, the receipt, the store. Unlike the rows
// that follow for levels and rewards, this one also takes the profile from a refusal.
constexpr auto PurchaseBattlePass =
    Call<PurchaseBattlePassResponse, &PurchaseBattlePassRequest::passId, &PurchaseBattlePassRequest::productId,
         &PurchaseBattlePassRequest::receipt, &PurchaseBattlePassRequest::store>(RpcMethod::PurchaseBattlePass);
constexpr auto BuyBattlePassLevel =
    Call<BuyBattlePassLevelResponse, &BuyBattlePassLevelRequest::count>(RpcMethod::BuyBattlePassLevel)
        .WithProfileOfSuccess();
// One level has a reward on each of two tracks, so the flag goes with the level.
// TakeAllBattlePassRewards asks with Empty and names neither.
constexpr auto TakeBattlePassReward =
    Call<TakeBattlePassRewardResponse, &TakeBattlePassRewardRequest::level, &TakeBattlePassRewardRequest::premium>(
        RpcMethod::TakeBattlePassReward)
        .WithProfileOfSuccess();
constexpr auto TakeAllBattlePassRewards =
    Call<TakeAllBattlePassRewardsResponse, Empty>(RpcMethod::TakeAllBattlePassRewards).WithProfileOfSuccess();
// The week's index goes first, then the quest's id.
constexpr auto TakeWeeklyQuestReward =
    Call<TakeWeeklyQuestRewardResponse, &TakeWeeklyQuestRewardRequest::weekIdx, &TakeWeeklyQuestRewardRequest::questId>(
        RpcMethod::TakeWeeklyQuestReward)
        .WithProfileOfSuccess();
constexpr auto RefreshBattlePass =
    Call<RefreshBattlePassResponse, RefreshBattlePassRequest>(RpcMethod::RefreshBattlePass).WithProfileOfSuccess();
// The RpcMethod and the response say MarkAll where the row says Mark. It keeps the default rules,
// unlike its neighbours of the battle pass.
constexpr auto MarkWeeklyQuestsAsOld =
    Call<MarkAllWeeklyQuestsAsOldResponse, Empty>(RpcMethod::MarkAllWeeklyQuestsAsOld);

// The only row of this table with Retried, which sets retries to 5.
constexpr auto GetLeaderboardsStatuses =
    Call<GetLeaderboardsStatusesResponse, &GetLeaderboardsStatusesRequest::leaderboards>(
        RpcMethod::GetLeaderboardsStatuses)
        .Retried();

}  // namespace game::calls
