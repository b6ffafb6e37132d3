// The marathon of new players: a series of days with quests. One more day opens at every daily refresh.
#pragma once

#include <cstdint>

#include "meta/rules/quests.h"

namespace game {

class Quests::Marathon : public QuestHolder<Marathon> {
 public:
  // Fills the profile's marathon from the configuration, unless it has been generated before or there is none.
  static void Generate(Profile& profile, const Config& config);

  // Gives a marathon that isn't over the days that are configured now: screens show none with another number of them.
  // While there are none at all it waits. A day that has lost all its quests begins with those that it has now.
  static void FollowDays(Profile& profile, const Config& config);

  static std::int64_t GetLastRefreshTime(const Config& config);
  // Returns the last open day, counted from 1; 0 without a marathon.
  static int CalculateDayNumber(const Profile& profile, const Config& config);

  // A day's own reward counts once the rewards of all its quests are taken.
  static int GetReadyToTakeRewardQuestCount(const Profile& profile);
  static int GetReadyToTakeRewardQuestCountForDay(const Profile& profile, int day);

  static void Advance(const NeedReport& report, Profile& profile, const Config& config);
};

}  // namespace game
