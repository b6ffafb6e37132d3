// Daily quests and the newbie marathon, daily rewards and mail, the battle pass, leaderboards.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "meta/server/operations/results.h"
#include "platform/tasks/task.h"

namespace game {

class QuestOperations {
 public:
  static Task<Rewards<bool>> TakeDailyQuestLootboxByIndex(int index);
  static Task<Rewards<bool>> TakeDailyQuestReward(std::string questId);
  static Task<> MarkAllDailyQuestsAsOld();
  static Task<Outcome<bool>> RefreshDailyQuests();
  // Gives the new quest's id.
  static Task<Outcome<std::optional<std::string>>> SkipDailyQuest(std::string dailyQuestId);
  static Task<Rewards<bool>> TakeMarathonDayReward(int day);
  static Task<Rewards<bool>> TakeMarathonQuestReward(int day, std::string questId);

  static Task<Rewards<bool>> CollectDailyReward();
  static Task<Rewards<bool>> EmptyTheHornOfPlenty(bool adsViewed);
  static Task<Rewards<bool>> MarkMailAsRead(std::string id);

  static Task<Purchased> PurchaseBattlePass(std::string passId, std::string productId, std::string receipt);
  static Task<Outcome<bool>> BuyBattlePassLevel(int count);
  static Task<Rewards<bool>> TakeBattlePassReward(int level, bool premium);
  static Task<Rewards<bool>> TakeAllBattlePassRewards();  // one item for each id
  static Task<Rewards<bool>> TakeWeeklyQuestReward(int weekIdx, std::string questId);
  static Task<Outcome<bool>> RefreshBattlePass();
  static Task<> MarkWeeklyQuestsAsOld();

  // By leaderboard and event, "id|eventId". Nullopt when an event has no leaderboard or there is no answer.
  using LeaderboardStatuses =
      protomodel::Map<std::string, protomodel::Part<protomodel::leaderboard::LeaderboardStatus>>;
  static Task<std::optional<LeaderboardStatuses>> GetLeaderboardsStatuses(std::vector<std::string> sprintIds);
};

}  // namespace game
