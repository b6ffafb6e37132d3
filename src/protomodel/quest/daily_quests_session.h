// The daily quests of one day, with their rewards and chests.
#pragma once

#include <string_view>
#include <utility>

#include "protomodel/quest/quest.proto.h"

namespace protomodel::config {
struct Config;
}
namespace protomodel::player {
struct Profile;
}

namespace protomodel::quest {

// A quest that the session lacks is logged, and counts as done.
struct DailyQuestsSession final : DailyQuestsSessionFields {
  // Quests.
  QuestState GetQuestState(std::string_view questId, const config::Config& config) const;
  float GetQuestProgression(std::string_view questId, const config::Config& config) const;             // from 0 to 1
  std::pair<int, int> GetQuestProgress(std::string_view questId, const config::Config& config) const;  // "3/5"
  bool IsQuestNew(std::string_view questId) const;
  bool CanBeSkipped(std::string_view questId, bool subscriptionActive, const config::Config& config) const;
  static bool IsSubscriptionQuest(std::string_view questId, const config::Config& config);
  int GetNewQuestsCount() const;
  int GetCompletedQuestsCount() const { return static_cast<int>(takenRewardQuests.size()); }

  // Rewards. Those of subscription quests need a running subscription.
  bool IsQuestReadyToTakeReward(std::string_view questId, const player::Profile& profile,
                                const config::Config& config) const;
  RewardState GetRewardStateByIndex(int index, const config::Config& config) const;  // of a chest
  int GetReadyToTakeRewardCount(const player::Profile& profile, const config::Config& config) const;
};

}  // namespace protomodel::quest
