/*
 * Draws the day's quests, swaps one for another and counts the rewards waiting in the profile's
 * session. A refresh sorts the eligible quests of the configuration into groups, fills each
 * group's share by weight while keeping out quests that exclude each other, and makes a
 * progression for every quest chosen. The old session feeds this, through its unfinished quests
 * and its taken rewards, so it is replaced only at the end. Progress reported later goes to the
 * quests of the stored session.
 */
#include "meta/rules/daily_quest_ops.h"

#include <algorithm>

#include "meta/rules/daily_refresh.h"
#include "meta/rules/lists.h"
#include "meta/rules/weighted_draw.h"
#include "platform/core/text.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "protomodel/quest/daily_quest_config.h"
#include "protomodel/quest/daily_quests_session.h"
#include "protomodel/subscription/subscription.proto.h"

namespace game {
namespace {

using protomodel::SynchronizedNow;
using protomodel::quest::DailyQuestConfig;
using protomodel::quest::DailyQuestsSession;
using Complexity = DailyQuestOps::Complexity;

// The configuration counts from 1 and the enum from 0: complexity 1 is Easy and 5 is Subscription.
Complexity GroupOf(const DailyQuestConfig& quest) { return static_cast<Complexity>(quest.complexity - 1); }

// The subscribers' quests are drawn for everybody. Screens decide which players may play them.
int GetComplexityQuestCountForGeneration(Complexity complexity, const Config& config) {
  const auto& settings = config.dailyQuestSettings.OrEmpty();
  switch (complexity) {
    case Complexity::Easy: return settings.easyQuestCount;
    case Complexity::Medium: return settings.mediumQuestCount;
    case Complexity::Hard: return settings.hardQuestCount;
    case Complexity::Compulsory: return settings.compulsoryQuestCount;
    case Complexity::Subscription: return config.subscriptionSettings.OrEmpty().bonusDailyQuestsCount;
  }
  // A complexity outside the enum gets no quests.
  return 0;
}

// A unique quest counts as done once its reward is taken, not when its steps are complete.
bool IsUniqueQuestWasCompleted(const DailyQuestConfig& quest, const Profile& profile) {
  return quest.isUnique && IsListed(quest.id, profile.dailyQuestsSession.OrEmpty().takenRewardQuests);
}

bool CanParticipateInGeneration(const DailyQuestConfig& quest, int leagueIdx) {
  const auto now = SynchronizedNow();
  // The window applies only when both ends are set, and both ends are inclusive. With one of them
  // at 0 the quest has no time limit.
  const bool hasWindow = quest.startingTime != 0 && quest.endingTime != 0;
  if (hasWindow && (now < quest.startingTime || now > quest.endingTime)) return false;
  // A blank reward for the league means that the quest isn't offered there.
  return !IsBlank(quest.leagueRewards.Get(leagueIdx));
}

// Whether the player can't have this quest beside the given ones.
bool IsExcludedBy(const std::vector<std::string>& others, const DailyQuestConfig& quest) {
  // Only the candidate's own list of dependent quests is read, so two quests bar each other in
  // either order only when each lists the other.
  return IsListed(quest.id, others) ||
         std::ranges::any_of(quest.dependentDailyQuests, [&](const auto& id) { return IsListed(id, others); });
}

// Draws without replacement, walking from the last candidate to the first. A candidate that turns out to be excluded on
// the way is dropped, and the pick starts again.
void FillDailyQuests(DailyQuestOps::Candidates candidates, std::vector<std::string>& chosen, int count) {
  while (count > 0 && !candidates.empty()) {
    double total = 0;
    for (const auto* const quest : candidates) total += quest->weight;
    // With weights 1, 2 and 3 and a draw of 4, the last candidate leaves 1 and the middle one
    // takes it below 0, so the middle one is picked. The exclusion test comes first, so an
    // excluded candidate stops the walk before its weight is subtracted.
    const auto stop =
        std::find_if(candidates.rbegin(), candidates.rend(), [&, rest = DrawUpTo(total)](const auto* quest) mutable {
          return IsExcludedBy(chosen, *quest) || (rest -= quest->weight) <= 0;
        });
    // When the walk ends with no pick, the place is given up, so that the loop can't run forever.
    if (stop == candidates.rend()) {
      --count;
      continue;
    }
    // An excluded candidate is erased without using up a place, and the total is summed anew
    // without its weight.
    if (!IsExcludedBy(chosen, **stop)) {
      chosen.push_back((*stop)->id);
      --count;
    }
    // The base of a reverse iterator points one element further on, so it takes one more step to
    // reach the candidate itself.
    candidates.erase(std::next(stop).base());
  }
}

}  // namespace

DailyQuestOps::RewardCount DailyQuestOps::GetQuestRewardCount(const Profile& profile, const Config& config) {
  const auto& session = profile.dailyQuestsSession.OrEmpty();
  RewardCount count;
  for (const auto& [id, quest] : session.quests) {
    // Completion is judged by the current configuration here, while a refresh reads the flag
    // stored in the quest.
    if (!Quests::IsCompleted(*quest, config)) continue;
    ++count.completed;
    if (!IsListed(id, session.takenRewardQuests)) ++count.ready;
  }
  return count;
}

int DailyQuestOps::GetReadyLootboxesAmount(const Profile& profile, const Config& config, int completedQuestCount) {
  if (!profile.dailyQuestsSession) return 0;
  int ready = 0;
  for (int index = 0; const auto& chest : config.dailyQuestSessionReward) {
    // Taken lootboxes are remembered by their position in the configured list, so the index must
    // advance for every chest, and reordering that list would change which ones count as taken.
    const bool isTaken = IsListed(index++, profile.dailyQuestsSession->takenLootboxes);
    if (!isTaken && completedQuestCount >= chest->completedQuestsNumber) ++ready;
  }
  return ready;
}

std::int64_t DailyQuestOps::GetLastRefreshTime(const Config& config) {
  return LastDailyRefresh(SynchronizedNow(), config.dailyQuestSettings.OrEmpty().refreshTime);
}

std::int64_t DailyQuestOps::GetNextRefreshTime(const Config& config) {
  return NextDailyRefresh(SynchronizedNow(), config.dailyQuestSettings.OrEmpty().refreshTime);
}

int DailyQuestOps::GetRemainTime(const Config& config) {
  // The narrowing holds for an offset within one day: the wait is then at most 86,400,000
  // milliseconds, well inside an int.
  return static_cast<int>(GetNextRefreshTime(config) - SynchronizedNow());
}

bool DailyQuestOps::NeedToRefresh(const Profile& profile, const Config& config) {
  return !profile.dailyQuestsSession || profile.dailyQuestsSession->startTime < GetLastRefreshTime(config);
}

// The reference to the old session stays valid until the move near the end. GenerateQuests also
// reads that session, to leave out unique quests already rewarded, so storing the new one earlier
// would bring them back.
void DailyQuestOps::RefreshDailyQuests(Profile& profile, const Config& config) {
  const auto& old = profile.dailyQuestsSession.OrEmpty();
  DailyQuestsSession session;
  session.startTime = SynchronizedNow();
  for (const auto& [id, quest] : old.quests)
    if (!quest->isComplete) session.notCompletedQuests.emplace_back(id);
  for (const auto& id : old.takenRewardQuests)
    if (config.dailyQuests.Get(id).OrEmpty().isUnique) session.takenRewardQuests.push_back(id);
  const int league = profile.LeagueIdx(config);
  for (const auto& id : GenerateQuests(profile, config, league))
    session.quests.Set(id, CreateQuestProgression(id, league, config));
  profile.dailyQuestsSession = std::move(session);
  // This has to follow the move, as it must work on the new quests, some of which may ask for a
  // state that the profile has already reached.
  DailyQuestProgressChecker::CheckProfileStateNeedEvent(profile, config);
}

void DailyQuestOps::AddDailyQuest(Profile& profile, const Config& config, std::string_view questId) {
  profile.dailyQuestsSession.Set().quests.Set(questId,
                                              CreateQuestProgression(questId, profile.LeagueIdx(config), config));
}

Quests::Progression DailyQuestOps::CreateQuestProgression(std::string_view questId, int leagueIdx,
                                                          const Config& config) {
  const auto& quest = *config.dailyQuests.At(questId);
  return Quests::CreateProgression(quest.id, quest.leagueRewards.Get(leagueIdx), quest.steps, true);
}

// The profile isn't changed; the caller has to store the result. The quest being replaced is still
// among the current ones, so quests that depend on it are barred as well.
Quests::Progression DailyQuestOps::GenerateQuestProgression(const Profile& profile, const Config& config,
                                                            std::string_view excludedQuestId) {
  const int league = profile.LeagueIdx(config);
  std::vector<std::string> current;
  for (const auto& [id, quest] : profile.dailyQuestsSession.OrEmpty().quests) current.push_back(id);
  auto group = GetDailyQuestsByComplexity(profile, config, league)[GroupOf(*config.dailyQuests.At(excludedQuestId))];
  std::erase_if(group,
                [&](const auto* quest) { return quest->id == excludedQuestId || IsExcludedBy(current, *quest); });
  const auto drawn = DrawByWeight(group, &DailyQuestConfig::weight);
  return CreateQuestProgression(drawn != group.end() ? std::string_view((*drawn)->id) : excludedQuestId, league,
                                config);
}

std::vector<std::string> DailyQuestOps::GenerateQuests(const Profile& profile, const Config& config, int leagueIdx) {
  using enum Complexity;
  auto candidates = GetDailyQuestsByComplexity(profile, config, leagueIdx);
  std::vector<std::string> chosen;
  // The order matters because all groups share one list of chosen quests: a Hard quest picked
  // early can bar an Easy one, but not the other way round.
  for (const auto group : {Subscription, Compulsory, Hard, Medium, Easy})
    FillDailyQuests(candidates[group], chosen, GetComplexityQuestCountForGeneration(group, config));
  return chosen;
}

std::map<Complexity, DailyQuestOps::Candidates> DailyQuestOps::GetDailyQuestsByComplexity(const Profile& profile,
                                                                                          const Config& config,
                                                                                          int leagueIdx) {
  std::map<Complexity, Candidates> groups;
  // The groups hold pointers into the configuration, so they must not outlive it.
  for (const auto& [id, quest] : config.dailyQuests)
    if (!IsUniqueQuestWasCompleted(*quest, profile) && CanParticipateInGeneration(*quest, leagueIdx))
      groups[GroupOf(*quest)].push_back(&*quest);
  return groups;
}

void DailyQuestProgressChecker::Advance(const NeedReport& report, Profile& profile, const Config& config) {
  if (profile.dailyQuestsSession) Quests::Advance(profile.dailyQuestsSession->quests, report, profile, config);
}

}  // namespace game
