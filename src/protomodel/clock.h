// "Now" and moments as the messages have them: in Unix milliseconds.
#pragma once

#include <cstdint>
#include <optional>

namespace protomodel {

inline constexpr std::int64_t kMinute = 60'000;
inline constexpr std::int64_t kDay = 1440 * kMinute;

std::int64_t SynchronizedNow();  // of the time service
std::int64_t DeviceNow();

// While it lives, both clocks stand at this moment for the thread that made it. The stand-in backend has no time
// service, and answers each call as of one moment.
class StoppedClock {
 public:
  explicit StoppedClock(std::int64_t now);
  StoppedClock(const StoppedClock&) = delete;
  StoppedClock& operator=(const StoppedClock&) = delete;
  ~StoppedClock();

  static bool IsStopped();

 private:
  std::optional<std::int64_t> _before;
};

// Times come from outside. One beyond the calendar becomes its first or last moment, so that sums can't overflow.
std::int64_t InCalendar(std::int64_t time);
std::int64_t EndOf(std::int64_t start, std::int64_t length);

}  // namespace protomodel
