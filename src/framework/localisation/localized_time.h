// Durations as screens show them, in the player's language.
#pragma once

#include <cstdint>
#include <string>

#include "platform/core/date_time.h"

namespace game {

// The two largest units that count: days and hours, hours and minutes, or minutes and seconds.
std::string GetLocalizedTime(TimeSpan span);
std::string GetDaysLocalizedTime(TimeSpan span);
std::string GetLocalizedHoursMinutesTime(TimeSpan span);  // no minutes are shown as one
std::string GetLocalizedMinutesSecondsTime(TimeSpan span);
std::string GetCountdown(TimeSpan span);  // days and hours, or on the last day hours and minutes, down to 0 and 0

std::string ToDateTimeString(int seconds);       // "2m 05s", "2 min ", "07s"
std::string ToShortDateTimeString(int seconds);  // "02:05", "01:02:05"

constexpr std::int64_t SecondsToTicks(int seconds) { return seconds * std::int64_t{10'000'000}; }
constexpr float TicksToSeconds(std::int64_t ticks) { return static_cast<float>(static_cast<double>(ticks) / 1e7); }

}  // namespace game
