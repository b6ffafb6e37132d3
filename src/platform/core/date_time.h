// Points in time and durations, in ticks of 100 ns, and the device's clock.
#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <string>

namespace game {

using TimeSpan = std::chrono::duration<std::int64_t, std::ratio<1, 10'000'000>>;
using DateTime = std::chrono::sys_time<TimeSpan>;

// As logs show it: "2024-02-29 17:05:00".
std::string ToString(DateTime time);

// The device's clock, which its user can change. Game rules ask the time service instead.
class DeviceClock {
 public:
  static DateTime UtcNow();
  // The local time zone's offset from UTC at that moment.
  static TimeSpan LocalOffset(DateTime utc);

  // For tests: replaces the device's clock until it is called with null.
  static void Replace(std::function<DateTime()> utcNow);
};

// A duration as people read it: whole days, and hours, minutes, seconds and milliseconds below the next larger unit.
// All parts of a negative duration are negative or 0.
struct TimeParts {
  int days, hours, minutes, seconds, milliseconds;
  explicit TimeParts(TimeSpan span);
};

}  // namespace game
