#include "platform/core/date_time.h"

#include <fmt/chrono.h>

#include <cstdlib>
#include <ctime>
#include <utility>

namespace game {
namespace {

std::function<DateTime()> s_replacement;
thread_local bool s_isReplacementAsked = false;

// Tests have a day of their own, and so have the programs that they start: in seconds from the machine's clock.
std::chrono::seconds ShiftOfMachine() {
  const char* const shift = std::getenv("GAME_CLOCK_SHIFT");
  return std::chrono::seconds(shift ? std::atoll(shift) : 0);
}

// The standard conversion counts nanoseconds, which end in 2262.
std::time_t SecondOf(DateTime utc) { return std::chrono::floor<std::chrono::seconds>(utc).time_since_epoch().count(); }

}  // namespace

std::string ToString(DateTime time) { return fmt::format("{:%Y-%m-%d %H:%M:%S}", fmt::gmtime(SecondOf(time))); }

DateTime DeviceClock::UtcNow() {
  if (s_replacement && !s_isReplacementAsked) {
    s_isReplacementAsked = true;  // If it asks here in its turn, it gets the device's clock.
    const auto now = s_replacement();
    s_isReplacementAsked = false;
    return now;
  }
  static const std::chrono::seconds s_shift = ShiftOfMachine();
  return std::chrono::time_point_cast<TimeSpan>(std::chrono::system_clock::now() + s_shift);
}

TimeSpan DeviceClock::LocalOffset(DateTime utc) {
  const auto second = SecondOf(utc);
  std::tm local{};
  tzset();  // The player may have travelled since the last call.
  localtime_r(&second, &local);
  return std::chrono::seconds(local.tm_gmtoff);
}

void DeviceClock::Replace(std::function<DateTime()> utcNow) { s_replacement = std::move(utcNow); }

TimeParts::TimeParts(TimeSpan span) {
  const auto milliseconds_ = std::chrono::duration_cast<std::chrono::milliseconds>(span).count();
  milliseconds = static_cast<int>(milliseconds_ % 1000);
  seconds = static_cast<int>(milliseconds_ / 1000 % 60);
  minutes = static_cast<int>(milliseconds_ / 60'000 % 60);
  hours = static_cast<int>(milliseconds_ / 3'600'000 % 24);
  days = static_cast<int>(milliseconds_ / 86'400'000);
}

}  // namespace game
