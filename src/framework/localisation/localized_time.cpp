/*
 * Breaks a duration into days, hours, minutes and seconds and puts the parts that count into
 * translated text. GetLocalizedTime picks the form by the largest unit that isn't zero, while
 * GetCountdown stays with hours and minutes once less than a day is left. The two functions that
 * take plain seconds do their own division.
 */
#include "framework/localisation/localized_time.h"

#include "platform/core/format.h"
#include "platform/localisation/localisation.h"

namespace game {

std::string GetLocalizedTime(TimeSpan span) {
  const TimeParts parts(span);
  if (parts.days > 0) return GetDaysLocalizedTime(span);
  return parts.hours < 1 ? GetLocalizedMinutesSecondsTime(span) : GetLocalizedHoursMinutesTime(span);
}

std::string GetDaysLocalizedTime(TimeSpan span) {
  const TimeParts parts(span);
  return TranslateWith("Shop/REFRESH_TIME_DAYS", parts.days, parts.hours);
}

std::string GetLocalizedHoursMinutesTime(TimeSpan span) {
  const TimeParts parts(span);
  // A full hour reads as one minute past: both 2h 0m and 2h 1m give 2 and 1. GetCountdown fills in
  // the same text without this step.
  return TranslateWith("Shop/REFRESH_TIME", parts.hours, parts.minutes == 0 ? 1 : parts.minutes);
}

std::string GetCountdown(TimeSpan span) {
  const TimeParts parts(span);
  return parts.days > 0 ? GetDaysLocalizedTime(span) : TranslateWith("Shop/REFRESH_TIME", parts.hours, parts.minutes);
}

std::string GetLocalizedMinutesSecondsTime(TimeSpan span) {
  const TimeParts parts(span);
  const auto seconds = [&] { return TranslateWith("Shop/REFRESH_TIME_SECONDS", parts.seconds); };
  if (span == TimeSpan::zero()) return seconds();
  std::string text;
  if (parts.minutes > 0) text = TranslateWith("UnitInfoScreen/STATS_MINUTES_NUMBER", parts.minutes);
  if (parts.seconds > 0) text += " " + seconds();
  return text;
}

std::string ToDateTimeString(int seconds) {
  const int minutes = seconds / 60;
  const int rest = seconds % 60;
  // The first check keeps 0 out, as 0 % 60 is 0 too: 0 becomes "00s", 120 the long form.
  if (seconds >= 60 && rest == 0) return Format("{0} {1} ", minutes, Translate("TIME_MINUTES_FULL"));
  const auto text = Format("{0:D2}{1}", rest, Translate("TIME_SECONDS_SHORT"));
  return seconds < 60 ? text : Format("{0}{1} {2}", minutes, Translate("TIME_MINUTES_SHORT"), text);
}

std::string ToShortDateTimeString(int seconds) {
  // The operators run from left to right: 3725 % 3600 is 125, and 125 / 60 is 2. With 3725 % 60 =
  // 5 that makes "02:05", and the hour goes in front.
  const auto text = Format("{0:D2}:{1:D2}", seconds % 3600 / 60, seconds % 60);
  return seconds < 3600 ? text : Format("{0:D2}:{1}", seconds / 3600, text);
}

}  // namespace game
