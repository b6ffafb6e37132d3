/*
 * Turns times into text for PlayerPrefs and back, in whole seconds.
 */
#include "framework/storage/saved_time.h"

#include <chrono>
#include <cstdio>

#include "platform/core/format.h"
#include "platform/storage/player_prefs.h"

namespace game {

using namespace std::chrono;

std::optional<DateTime> LoadTime(const std::string& key) {
  unsigned month = 0;
  unsigned day = 0;
  int year = 0;
  int hour = 0;
  int minute = 0;
  int second = 0;
  const auto text = PlayerPrefs::GetString(key);
  // All six numbers must be found; a text that ends after the date gives 3 and is refused.
  if (std::sscanf(text.c_str(), "%2u/%2u/%4d %2d:%2d:%2d", &month, &day, &year, &hour, &minute, &second) != 6)
    return std::nullopt;
  const year_month_day date{std::chrono::year(year), std::chrono::month(month), std::chrono::day(day)};
  // Refuses days that no calendar has, such as 02/30, before they are converted.
  if (!date.ok()) return std::nullopt;
  return sys_days(date) + hours(hour) + minutes(minute) + seconds(second);
}

void SaveTime(const std::string& key, DateTime time) {
  // Floor keeps the time of day from being negative before 1970: one second before the epoch
  // becomes 12/31/1969 23:59:59.
  const auto day = floor<days>(time);
  const year_month_day date(day);
  const hh_mm_ss clock(floor<seconds>(time - day));
  PlayerPrefs::SetString(key, Format("{0:D2}/{1:D2}/{2:D4} {3:D2}:{4:D2}:{5:D2}", static_cast<unsigned>(date.month()),
                                     static_cast<unsigned>(date.day()), static_cast<int>(date.year()),
                                     clock.hours().count(), clock.minutes().count(), clock.seconds().count()));
  PlayerPrefs::Save();
}

}  // namespace game
