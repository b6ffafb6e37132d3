/*
 * Picks single contests of a mode out of the configuration. GetContests asks for the configuration
 * anew and narrows it to the mode; the queries then choose from that vector by a test on
 * ContestConfig, taking either the first contest that passes or the one with the smallest time.
 * Nothing is kept between calls, so two queries in a row may answer from different configurations.
 */
#include "protomodel/events/contest_match_provider.h"

#include <algorithm>
#include <limits>

namespace protomodel::events {
namespace {

using Contest = std::shared_ptr<const ContestConfig>;

Contest FindFirst(const std::vector<Contest>& contests, bool (ContestConfig::*is)() const) {
  const auto found = std::ranges::find_if(contests, [&](const Contest& contest) { return ((*contest).*is)(); });
  return found == contests.end() ? nullptr : *found;
}

// When times are equal, the last one wins.
template <class Time>
Contest FindEarliest(const std::vector<Contest>& contests, bool (ContestConfig::*is)() const, Time timeOf) {
  Contest earliest;
  // Starting at the largest value lets a contest whose time is that very value still be taken.
  // Times of 5, 3 and 3 give the third contest; when none passes, the pointer stays null.
  auto best = std::numeric_limits<std::int64_t>::max();
  for (const auto& contest : contests) {
    if (!((*contest).*is)()) continue;
    const auto time = timeOf(*contest);
    if (time > best) continue;
    best = time;
    earliest = contest;
  }
  return earliest;
}

}  // namespace

Contest ContestMatchProvider::TryFindActiveContest(ContestMode mode) {
  return FindFirst(GetContests(mode), &ContestConfig::IsActive);
}

Contest ContestMatchProvider::TryFindReadyToPlayContest(ContestMode mode) {
  return FindFirst(GetContests(mode), &ContestConfig::IsReadyToPlay);
}

Contest ContestMatchProvider::TryFindNearestActiveContest(ContestMode mode) {
  return FindEarliest(GetContests(mode), &ContestConfig::IsActive,
                      [](const ContestConfig& contest) { return contest.GetNextPlayableTimeMilli(); });
}

Contest ContestMatchProvider::TryFindFeatureContest(ContestMode mode) {
  return FindEarliest(GetContests(mode), &ContestConfig::IsFeatured,
                      [](const ContestConfig& contest) { return contest.startTime; });
}

std::vector<Contest> ContestMatchProvider::GetContests(ContestMode mode) {
  std::vector<Contest> contests;
  // Without a configuration the vector is empty, and the queries built on it answer null.
  if (const auto config = _getConfig())
    for (const auto& [id, contest] : config->contests)
      if (contest->mode == mode) contests.push_back(contest.Hold());
  return contests;
}

}  // namespace protomodel::events
