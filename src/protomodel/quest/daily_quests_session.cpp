/*
 * Works out the state of the daily quests and session chests from the player's stored steps and
 * the config. A quest's state comes from its steps and the list of taken rewards, and that state
 * together with the subscription decides whether its reward can be taken. Chests depend on the
 * number of completed quests instead. An unknown quest id is logged and answered with a harmless
 * value by the progress queries, while CanBeSkipped and the chest lookup can throw.
 */
#include "protomodel/quest/daily_quests_session.h"

#include <algorithm>

#include "framework/logging/log_manager.h"
#include "platform/core/errors.h"
#include "protomodel/clock.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "protomodel/quest/daily_quest_config.h"
#include "protomodel/quest/need_config.h"
#include "protomodel/quest/quest_progression.h"
#include "protomodel/quest/quest_step_progression.h"
#include "protomodel/subscription/subscription.proto.h"

namespace protomodel::quest {
namespace {

const game::LoggerOf<DailyQuestsSession> s_log;

float ProgressOf(const QuestStepProgression& step, const config::Config& config) {
  const auto need = step.GetNeed(config);
  if (!need) return 0;
  // A target of 0 cannot be divided by, so the comparison decides between nothing and done.
  // Otherwise a param of 3 against a value of 4 gives 0.75.
  if (need->value == 0) return need->CompareValue(step.param) ? 1 : 0;
  return static_cast<float>(step.param) / static_cast<float>(need->value);
}

}  // namespace

QuestState DailyQuestsSession::GetQuestState(std::string_view questId, const config::Config& config) const {
  const auto& quest = quests.Get(questId);
  if (!quest) {
    s_log.Error("[DailyQuestsSession::GetQuestState] can't find quest: {0}", questId);
    // For an unknown quest this state keeps callers from offering a reward.
    return QuestState::RewardCollected;
  }
  // Taken rewards are tested before the steps; otherwise a finished quest would read as Completed
  // again after its reward was collected.
  if (std::ranges::find(takenRewardQuests, questId) != takenRewardQuests.end()) return QuestState::RewardCollected;
  const auto isCompleted = [&](const auto& step) { return step.second->IsStepCompleted(config); };
  // A quest without steps counts as completed, in line with the progression of 1 that
  // GetQuestProgression gives it.
  return std::ranges::all_of(quest->steps, isCompleted) ? QuestState::Completed : QuestState::InProgress;
}

float DailyQuestsSession::GetQuestProgression(std::string_view questId, const config::Config& config) const {
  const auto& quest = quests.Get(questId);
  if (!quest) {
    s_log.Error("[DailyQuestsSession::GetQuestProgression] can't find quest: {0}", questId);
    return 0;
  }
  if (quest->steps.empty()) return 1;
  float sum = 0;
  for (const auto& [id, step] : quest->steps) sum += ProgressOf(*step, config);
  // The plain average of the steps: one finished and one half done give 0.75.
  return sum / static_cast<float>(quest->steps.size());
}

std::pair<int, int> DailyQuestsSession::GetQuestProgress(std::string_view questId, const config::Config& config) const {
  const auto& quest = quests.Get(questId);
  if (!quest) {
    s_log.Error("[DailyQuestsSession::GetQuestProgress] can't find quest: {0}", questId);
    return {0, 0};
  }
  if (quest->steps.empty()) return {0, 0};
  // Only the last step in the container's order is reported, as its param and target. The check
  // for emptiness above is needed because std::prev on an empty container is undefined.
  const auto& lastStep = *std::prev(quest->steps.end())->second;
  const auto need = lastStep.GetNeed(config);
  return {lastStep.param, need ? need->value : 0};
}

bool DailyQuestsSession::IsQuestNew(std::string_view questId) const {
  const auto& quest = quests.Get(questId);
  if (!quest) s_log.Error("[DailyQuestsSession::IsQuestNew] can't find quest: {0}", questId);
  return quest && quest->isNew;
}

bool DailyQuestsSession::CanBeSkipped(std::string_view questId, bool subscriptionActive,
                                      const config::Config& config) const {
  const int limit = subscriptionActive ? config.subscriptionSettings.OrEmpty().freeDailyQuestsResets
                                       : config.dailyQuestSettings.OrEmpty().videoRefreshCount;
  // Tested before the quest is looked up, so an unknown id throws only while skips remain. With a
  // limit of 3, counts 0 to 2 pass.
  if (skipQuestCount >= limit) return false;
  if (const auto& quest = config.dailyQuests.Get(questId)) return quest->isSkippable;
  throw game::KeyNotFoundException("Can't find daily quest in config by id: " + std::string(questId));
}

bool DailyQuestsSession::IsSubscriptionQuest(std::string_view questId, const config::Config& config) {
  return config.dailyQuests.Get(questId).OrEmpty().IsSubscription();
}

int DailyQuestsSession::GetNewQuestsCount() const {
  return static_cast<int>(std::ranges::count_if(quests, [](const auto& quest) { return quest.second->isNew; }));
}

bool DailyQuestsSession::IsQuestReadyToTakeReward(std::string_view questId, const player::Profile& profile,
                                                  const config::Config& config) const {
  // Subscription quests also need a subscription that is active now. Passing false ignores the
  // privacy setting, so hiding the subscription does not cost the player the reward.
  return GetQuestState(questId, config) == QuestState::Completed &&
         (!IsSubscriptionQuest(questId, config) || profile.GetSubscriptionStatus(SynchronizedNow(), false));
}

RewardState DailyQuestsSession::GetRewardStateByIndex(int index, const config::Config& config) const {
  // Comes before the range check, so a chest already taken still reads as Taken when the config
  // lists fewer chests.
  if (std::ranges::find(takenLootboxes, index) != takenLootboxes.end()) return RewardState::Taken;
  const auto& chests = config.dailyQuestSessionReward;
  if (index < 0 || index >= static_cast<int>(chests.size())) throw game::ArgumentOutOfRangeException("index");
  // A chest that asks for 3 quests is NotTaken at 2 and ReadyToTake at 3.
  const bool isEarned = GetCompletedQuestsCount() >= chests[static_cast<std::size_t>(index)]->completedQuestsNumber;
  return isEarned ? RewardState::ReadyToTake : RewardState::NotTaken;
}

int DailyQuestsSession::GetReadyToTakeRewardCount(const player::Profile& profile, const config::Config& config) const {
  auto count = std::ranges::count_if(
      quests, [&](const auto& quest) { return IsQuestReadyToTakeReward(quest.first, profile, config); });
  // Bounded by the size of the config list, so the chest lookup cannot throw for its index. Each
  // ready chest adds 1 to the ready quests.
  for (int index = 0; index < static_cast<int>(config.dailyQuestSessionReward.size()); ++index)
    count += GetRewardStateByIndex(index, config) == RewardState::ReadyToTake;
  return static_cast<int>(count);
}

}  // namespace protomodel::quest
