// The client's notion of "now".
#pragma once

#include <cstdint>

#include "platform/core/date_time.h"
#include "platform/core/object.h"

namespace game {

// The device's clock, corrected by the backend's and kept from moving when the user changes the device's. Everything
// that is compared with a time of the backend's takes "now" from here.
class ITimeService : public virtual Object {
 public:
  virtual DateTime GetCurrentUtcTime() = 0;
  virtual DateTime GetLocalTime() = 0;                         // the device's local time, uncorrected
  virtual void UpdateActualBootTime(std::int64_t uptime) = 0;  // milliseconds
  virtual void SynchronizeWithServerResponseTime(std::int64_t serverUtcTime) = 0;  // Unix milliseconds
};

// Conversions between points in time and Unix milliseconds.
class TimeUtils {
 public:
  static DateTime GetUnixEpochDateTime() { return {}; }
  static double GetCurrentUtcTimeMilliseconds();  // of the device's clock, with the fraction
  static double GetCurrentUtcOffsetInSeconds();
  static DateTime ToDateTimeUtcFromEpochMilli(std::int64_t value);
  static DateTime ToDateTimeLocalFromEpochMilli(std::int64_t value);
};

// Whole milliseconds since the Unix epoch, cut toward zero.
std::int64_t ToEpochMilli(DateTime time);
DateTime FromEpochMilli(std::int64_t milliseconds);

// Until the end date; negative once it has passed.
TimeSpan GetRemainTime(ITimeService& timeService, std::int64_t endDateInMillisecFromEpoch);

}  // namespace game
