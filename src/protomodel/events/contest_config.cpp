/*
 * Works out from the clock whether a contest is running and when its repeating windows open and
 * close. LastWindow is the base of the window arithmetic; its callers first deal with times before
 * the start.
 */
#include "protomodel/events/contest_config.h"

#include <algorithm>

#include "protomodel/clock.h"

namespace protomodel::events {
namespace {

std::int64_t Period(const ContestConfig& contest) { return contest.periodDays * kDay; }
std::int64_t Duration(const ContestConfig& contest) { return contest.durationMin * kMinute; }

// It can be played from its start to its end.
bool HasNoWindows(const ContestConfig& contest) { return contest.periodDays <= 0 && contest.durationMin <= 0; }

// The start of the window that began last.
std::int64_t LastWindow(const ContestConfig& contest, std::int64_t now) {
  const auto start = InCalendar(contest.startTime);
  const auto period = Period(contest);
  // Whole periods are counted by integer division: 5 days after the start with a period of 2 days,
  // 5 / 2 = 2, so the last window began on day 4. A zero period must not reach the division.
  return period == 0 ? start : start + (now - start) / period * period;
}

}  // namespace

bool ContestConfig::IsFeatured() const { return SynchronizedNow() < startTime; }

bool ContestConfig::IsActive() const {
  const auto now = SynchronizedNow();
  return startTime < now && now < endTime;
}

bool ContestConfig::IsReadyToPlay() const {
  if (!IsActive()) return false;
  if (HasNoWindows(*this)) return true;
  const auto now = SynchronizedNow();
  return now - LastWindow(*this, now) <= Duration(*this);
}

std::int64_t ContestConfig::GetPlayableEndTimeMilli() const {
  const auto now = SynchronizedNow();
  if (now < startTime) return startTime;
  // The last window may run past the contest, so its end is capped.
  return HasNoWindows(*this) ? endTime : std::min(endTime, LastWindow(*this, now) + Duration(*this));
}

std::int64_t ContestConfig::GetNextPlayableTimeMilli() const {
  const auto now = SynchronizedNow();
  return now < startTime ? startTime : std::min(endTime, LastWindow(*this, now) + Period(*this));
}

std::optional<std::int64_t> ContestConfig::TryGetNextPlayableTime(std::int64_t currentTime) const {
  const auto next = currentTime < startTime ? startTime : LastWindow(*this, InCalendar(currentTime)) + Period(*this);
  return startTime <= next && next <= endTime ? std::optional(next) : std::nullopt;
}

}  // namespace protomodel::events
