/*
 * Turns Unix milliseconds into points in time and back, and reads the device's clock for the
 * utilities. Conversions from milliseconds all pass through `FromEpochMilli`, so its limits hold
 * for end dates too.
 */
#include "framework/time/time_service.h"

#include <algorithm>
#include <limits>

namespace game {

double TimeUtils::GetCurrentUtcTimeMilliseconds() {
  return std::chrono::duration<double, std::milli>(DeviceClock::UtcNow().time_since_epoch()).count();
}

double TimeUtils::GetCurrentUtcOffsetInSeconds() {
  return std::chrono::duration<double>(DeviceClock::LocalOffset(DeviceClock::UtcNow())).count();
}

DateTime TimeUtils::ToDateTimeUtcFromEpochMilli(std::int64_t value) { return FromEpochMilli(value); }

DateTime TimeUtils::ToDateTimeLocalFromEpochMilli(std::int64_t value) {
  const auto utc = FromEpochMilli(value);
  // Takes the offset that applies at that moment, not today's, since the two can differ with
  // summer time.
  return utc + DeviceClock::LocalOffset(utc);
}

std::int64_t ToEpochMilli(DateTime time) {
  return std::chrono::duration_cast<std::chrono::milliseconds>(time.time_since_epoch()).count();
}

DateTime FromEpochMilli(std::int64_t milliseconds) {
  // Times come from outside: one beyond the calendar is its end, with room left for sums and differences.
  constexpr auto kLimit = std::numeric_limits<std::int64_t>::max() / 10'000 / 3;
  // The limit is 307,445,734,561,825 milliseconds, about 9,700 years either side of 1970.
  return DateTime(std::chrono::milliseconds(std::clamp(milliseconds, -kLimit, kLimit)));
}

TimeSpan GetRemainTime(ITimeService& timeService, std::int64_t endDateInMillisecFromEpoch) {
  return TimeUtils::ToDateTimeUtcFromEpochMilli(endDateInMillisecFromEpoch) - timeService.GetCurrentUtcTime();
}

}  // namespace game
