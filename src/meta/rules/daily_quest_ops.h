// The daily quests: a fresh set every day, drawn by weight from each group of difficulty.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "meta/rules/quests.h"

namespace game {

class DailyQuestOps {
 public:
  enum class Complexity : std::int32_t { Easy, Medium, Hard, Compulsory, Subscription };
  using Candidates = std::vector<const protomodel::quest::DailyQuestConfig*>;

  // Counts for the screens.
  struct RewardCount {
    int ready = 0;  // completed quests whose reward is not yet taken
    int completed = 0;
  };
  static RewardCount GetQuestRewardCount(const Profile& profile, const Config& config);
  static int GetReadyLootboxesAmount(const Profile& profile, const Config& config, int completedQuestCount);

  // Times, in milliseconds.
  static std::int64_t GetLastRefreshTime(const Config& config);
  static std::int64_t GetNextRefreshTime(const Config& config);
  static int GetRemainTime(const Config& config);
  static bool NeedToRefresh(const Profile& profile, const Config& config);

  // Replaces the day's set. Of the rewards taken, only those of unique quests are remembered.
  static void RefreshDailyQuests(Profile& profile, const Config& config);

  // Single quests. Their ids must be in the configuration.
  static void AddDailyQuest(Profile& profile, const Config& config, std::string_view questId);
  static Quests::Progression CreateQuestProgression(std::string_view questId, int leagueIdx, const Config& config);
  // Draws a replacement from the quest's own group. It is the same quest afresh when there is no other.
  static Quests::Progression GenerateQuestProgression(const Profile& profile, const Config& config,
                                                      std::string_view excludedQuestId);

 private:
  static std::vector<std::string> GenerateQuests(const Profile& profile, const Config& config, int leagueIdx);
  static std::map<Complexity, Candidates> GetDailyQuestsByComplexity(const Profile& profile, const Config& config,
                                                                     int leagueIdx);
};

class DailyQuestProgressChecker : public QuestHolder<DailyQuestProgressChecker> {
 public:
  static void Advance(const NeedReport& report, Profile& profile, const Config& config);
};

}  // namespace game
