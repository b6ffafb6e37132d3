// Daily quests and the newbie marathon, daily rewards and mail, the battle pass, leaderboards.
#pragma once

#include "net/calls/service_call.h"
#include "protomodel/rpc/rpc.proto.h"

namespace game::calls {

using namespace protomodel::rpc;  // NOLINT: rows name little else

constexpr auto TakeDailyQuestLootbox =
    Call<TakeDailyQuestLootboxResponse>(RpcMethod::TakeDailyQuestLootbox, &TakeDailyQuestLootboxRequest::index);
constexpr auto TakeDailyQuestReward =
    Call<TakeDailyQuestRewardResponse>(RpcMethod::TakeDailyQuestReward, &TakeDailyQuestRewardRequest::id);
constexpr auto MarkAllDailyQuestsAsOld =
    Call<MarkAllDailyQuestsAsOldResponse, MarkAllDailyQuestsAsOldRequest>(RpcMethod::MarkAllDailyQuestsAsOld);
constexpr auto RefreshDailyQuests =
    Call<RefreshDailyQuestsResponse, RefreshDailyQuestsRequest>(RpcMethod::RefreshDailyQuests);
constexpr auto SkipDailyQuest = Call<SkipDailyQuestResponse>(RpcMethod::SkipDailyQuest, &SkipDailyQuestRequest::id);
constexpr auto TakeMarathonDayReward =
    Call<TakeMarathonDayRewardResponse>(RpcMethod::TakeMarathonDayReward, &TakeMarathonDayRewardRequest::day);
constexpr auto TakeMarathonQuestReward = Call<TakeMarathonQuestRewardResponse>(
    RpcMethod::TakeMarathonQuestReward, &TakeMarathonQuestRewardRequest::day, &TakeMarathonQuestRewardRequest::id);

constexpr auto CollectDailyReward =
    Call<CollectDailyRewardResponse, CollectDailyRewardRequest>(RpcMethod::CollectDailyReward)
        .TakingProfile(ProfileUse::OnSuccess);
constexpr auto EmptyTheHornOfPlenty =
    Call<EmptyTheHornOfPlentyResponse>(RpcMethod::EmptyTheHornOfPlenty, &EmptyTheHornOfPlentyRequest::adsViewed);
constexpr auto MarkMailAsRead = Call<MarkMailAsReadResponse>(RpcMethod::MarkMailAsRead, &MarkMailAsReadRequest::id)
                                    .TakingProfile(ProfileUse::OnSuccess);

constexpr auto PurchaseBattlePass = Call<PurchaseBattlePassResponse>(
    RpcMethod::PurchaseBattlePass, &PurchaseBattlePassRequest::passId, &PurchaseBattlePassRequest::productId,
    &PurchaseBattlePassRequest::receipt, &PurchaseBattlePassRequest::store);
constexpr auto BuyBattlePassLevel =
    Call<BuyBattlePassLevelResponse>(RpcMethod::BuyBattlePassLevel, &BuyBattlePassLevelRequest::count)
        .TakingProfile(ProfileUse::OnSuccess);
constexpr auto TakeBattlePassReward =
    Call<TakeBattlePassRewardResponse>(RpcMethod::TakeBattlePassReward, &TakeBattlePassRewardRequest::level,
                                       &TakeBattlePassRewardRequest::premium)
        .TakingProfile(ProfileUse::OnSuccess);
constexpr auto TakeAllBattlePassRewards =
    Call<TakeAllBattlePassRewardsResponse, Empty>(RpcMethod::TakeAllBattlePassRewards)
        .TakingProfile(ProfileUse::OnSuccess);
constexpr auto TakeWeeklyQuestReward =
    Call<TakeWeeklyQuestRewardResponse>(RpcMethod::TakeWeeklyQuestReward, &TakeWeeklyQuestRewardRequest::weekIdx,
                                        &TakeWeeklyQuestRewardRequest::questId)
        .TakingProfile(ProfileUse::OnSuccess);
constexpr auto RefreshBattlePass =
    Call<RefreshBattlePassResponse, RefreshBattlePassRequest>(RpcMethod::RefreshBattlePass)
        .TakingProfile(ProfileUse::OnSuccess);
constexpr auto MarkWeeklyQuestsAsOld =
    Call<MarkAllWeeklyQuestsAsOldResponse, Empty>(RpcMethod::MarkAllWeeklyQuestsAsOld);

constexpr auto GetLeaderboardsStatuses =
    Call<GetLeaderboardsStatusesResponse>(RpcMethod::GetLeaderboardsStatuses,
                                          &GetLeaderboardsStatusesRequest::leaderboards)
        .Retried();

}  // namespace game::calls
