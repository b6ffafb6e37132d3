/*
 * Builds the marathon's days from the configuration, works out how many of them are open and
 * passes reports to the quests of the open ones. The time in marathon.generated is the anchor: the
 * count of open days follows from it and the last daily refresh, and isn't stored. Generate fills
 * the days once, and FollowDays later fits them to a changed configuration.
 */
#include "meta/rules/marathon.h"

#include <algorithm>

#include "framework/logging/log_manager.h"
#include "meta/rules/daily_quest_ops.h"
#include "meta/rules/lists.h"
#include "protomodel/clock.h"
#include "protomodel/config/config.h"
#include "protomodel/events/marathon.proto.h"
#include "protomodel/player/profile.h"

namespace game {
namespace {

using protomodel::events::MarathonDay;

const LoggerOf<Quests::Marathon> s_log;

// A quest that the configuration lacks is logged and left out, so it can't hold up the day's own
// reward.
MarathonDay CreateDay(const protomodel::events::MarathonDayConfig& dayConfig, const Config& config) {
  MarathonDay day;
  for (const auto& [questId, reward] : dayConfig.questIdsRewards) {
    if (const auto& quest = config.quests.Get(questId))
      day.quests.Set(questId, Quests::CreateProgression(questId, reward, quest->steps, true));
    else
      s_log.Error("Marathon.Generate: unknown quest id {0}", questId);
  }
  return day;
}

int CountReady(const MarathonDay& day) {
  // Compares just the sizes: two quests with two rewards taken make the day's own reward the one
  // thing left to take. Once the day is completed, the count below finds nothing more in it.
  if (day.quests.size() == day.rewardedQuests.size() && !day.completed) return 1;
  return static_cast<int>(std::ranges::count_if(day.quests, [&](const auto& quest) {
    return quest.second->isComplete && !IsListed(quest.first, day.rewardedQuests);
  }));
}

}  // namespace

void Quests::Marathon::Generate(Profile& profile, const Config& config) {
  auto& marathon = profile.marathon.Set();
  // Both conditions are needed: a marathon with fewer than two days is built anew even if it has a
  // time.
  if (marathon.generated != 0 && marathon.days.size() > 1) {
    s_log.Information("Marathon.Generate: marathon already generated");
    return;
  }
  if (config.marathonDays.empty()) return;
  marathon.days.Clear();
  for (const auto& [index, day] : config.marathonDays) marathon.days.Set(index, CreateDay(*day, config));
  marathon.generated = protomodel::SynchronizedNow();
  // Must follow the setting of the time, from which Advance derives the open days. Needs that the
  // profile already meets count at once.
  CheckProfileStateNeedEvent(profile, config);
}

void Quests::Marathon::FollowDays(Profile& profile, const Config& config) {
  auto& days = profile.marathon.Set().days;
  // This also holds for a marathon without days, so one that was never generated isn't filled
  // here.
  if (config.marathonDays.empty() || std::ranges::all_of(days, [](const auto& day) { return day.second->completed; }))
    return;
  // Indexes are gathered first, because removing from the map would disturb the loop over it.
  std::vector<int> gone;
  for (const auto& [index, day] : days)
    if (!config.marathonDays.Find(index)) gone.push_back(index);
  for (const int index : gone) days.Remove(index);
  for (const auto& [index, day] : config.marathonDays) {
    // A missing day reads as an empty one, so one check covers both. A completed day stays as it
    // is even without quests.
    const auto& present = days.Get(index).OrEmpty();
    if (!present.completed && present.quests.empty()) days.Set(index, CreateDay(*day, config));
  }
}

std::int64_t Quests::Marathon::GetLastRefreshTime(const Config& config) {
  return config.dailyQuestSettings ? DailyQuestOps::GetLastRefreshTime(config) : 0;
}

int Quests::Marathon::CalculateDayNumber(const Profile& profile, const Config& config) {
  if (!profile.marathon) return 0;
  const auto age = GetLastRefreshTime(config) - protomodel::InCalendar(profile.marathon->generated);
  if (age < 0) return 1;
  // The first refresh after the start opens day 2, hence the 2. Started at 10:00 with a refresh at
  // midnight, the age is 14 hours after the first one, giving 0 + 2, and 38 hours after the
  // second, giving 1 + 2.
  return static_cast<int>(std::min(age / protomodel::kDay + 2, static_cast<std::int64_t>(config.marathonDays.size())));
}

int Quests::Marathon::GetReadyToTakeRewardQuestCount(const Profile& profile) {
  int count = 0;
  for (const auto& [index, day] : profile.marathon.OrEmpty().days) count += CountReady(*day);
  return count;
}

int Quests::Marathon::GetReadyToTakeRewardQuestCountForDay(const Profile& profile, int day) {
  const auto& found = profile.marathon.OrEmpty().days.Get(day);
  return found ? CountReady(*found) : 0;
}

void Quests::Marathon::Advance(const NeedReport& report, Profile& profile, const Config& config) {
  if (!profile.marathon) return;
  const int today = CalculateDayNumber(profile, config);
  for (auto& [index, day] : profile.marathon->days)
    if (index <= today && !day->completed) Quests::Advance(day->quests, report, profile, config);
}

}  // namespace game
