#include "backend/answers.h"
#include "backend/daily_quests.h"
#include "net/calls/quest_calls.h"
#include "protomodel/clock.h"
#include "protomodel/dailyrewards/dailyRewards.proto.h"
#include "protomodel/player/inventory/horn_of_plenty.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/quest/daily_quest_config.h"
#include "protomodel/quest/daily_quests_session.h"
#include "protomodel/quest/quest_progression.h"

namespace game {
namespace {

using namespace protomodel::rpc;
using protomodel::kDay;
using protomodel::quest::RewardState;

}  // namespace

void AddQuestAnswers(const Config& config, Answers& answers) {
  answers.On(calls::TakeDailyQuestLootbox, [&config](Player& player, const auto& request, auto& response) {
    using Result = TakeDailyQuestLootboxResponse::Result;
    auto& session = *player.profile.dailyQuestsSession;
    const auto& lootboxes = config.dailyQuestSessionReward;
    if (request.index < 0 || request.index >= static_cast<int>(lootboxes.size())) return Result::NoSuchIndex;
    const auto state = session.GetRewardStateByIndex(request.index, config);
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
  answers.On(calls::RefreshDailyQuests, [&config](Player& player, const auto&...) {
    RenewDailyQuests(config, player.profile);
    return true;
  });
  answers.On(calls::SkipDailyQuest, [&config](Player& player, const auto& request, auto& response) {
    using Result = SkipDailyQuestResponse::Result;
    auto& session = *player.profile.dailyQuestsSession;
    if (!session.quests.Find(request.id)) return Result::NoSuchQuest;
    const bool isSubscriber = player.profile.GetSubscriptionStatus(Now(), false);
    if (!session.CanBeSkipped(request.id, isSubscriber, config)) return Result::Failed;
    response.newQuestId = AddDailyQuest(config.dailyQuests.At(request.id)->complexity, config, player.profile);
    if (response.newQuestId.empty()) return Result::Failed;
    session.quests.Remove(request.id);
    ++session.skipQuestCount;
    return Result::Success;
  });

  answers.On(calls::CollectDailyReward, [&config](Player& player, const auto&, auto& response) {
    using Result = CollectDailyRewardResponse::Result;
    auto& keeper = *player.profile.dailyRewardsKeeper;
    if (Now() - keeper.generationTimestamp < kDay) return Result::NotReady;
    keeper.generationTimestamp = Now();
    keeper.lastCollectedDay = keeper.lastCollectedDay % static_cast<int>(config.dailyRewardByDays.size()) + 1;
    response.addedItems = Grant(config.dailyRewardByDays.Get(keeper.lastCollectedDay), config, player.profile);
    return Result::Success;
  });
  answers.On(calls::EmptyTheHornOfPlenty, [&config](Player& player, const auto&, auto& response) {
    auto& horn = *player.profile.inventory->hornOfPlenty;
    const auto fillingTime = config.common->hornOfPlentyFillingMinutes * 60'000;
    const auto filled = std::min(Now() - horn.refreshed, fillingTime);
    const auto coins = config.hornOfPlentyLeagues.Get(horn.leagueIdx).OrEmpty().soft * filled / fillingTime;
    if (coins == 0) return false;
    horn.refreshed = Now();
    horn.leagueIdx = player.profile.LeagueIdx(config);
    response.addedItems = Grant("Coins#" + std::to_string(coins), config, player.profile);
    return true;
  });

  answers.Refuse(calls::TakeMarathonDayReward, calls::TakeMarathonQuestReward, calls::MarkMailAsRead,
                 calls::PurchaseBattlePass, calls::BuyBattlePassLevel, calls::TakeBattlePassReward,
                 calls::TakeAllBattlePassRewards, calls::TakeWeeklyQuestReward, calls::RefreshBattlePass,
                 calls::MarkWeeklyQuestsAsOld, calls::GetLeaderboardsStatuses);
}

}  // namespace game
