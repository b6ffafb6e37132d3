/*
 * Compares finished texts with expected ones, with cases on both sides of the limits where the
 * form changes: a day, an hour, a minute and zero. In the first case 27h 59min is one day and
 * three hours, and the minutes are dropped.
 */
#include "framework/localisation/localized_time.h"

#include <gtest/gtest.h>

namespace game {
namespace {

using namespace std::chrono_literals;

TEST(LocalizedTimeTest, ShowsTheUnitsThatCount) {
  const std::pair<std::string, std::string> cases[] = {
      {GetLocalizedTime(27h + 59min), "1d 3h"},
      {GetLocalizedTime(2h), "2h 1m"},
      {GetLocalizedTime(59min + 59s), "59m 59s"},
      {GetLocalizedTime(0s), "0s"},
      {GetLocalizedTime(500ms), ""},
      {GetLocalizedTime(5s), " 5s"},
      {ToDateTimeString(125), "2m 05s"},
      {ToDateTimeString(120), "2 min "},
      {ToDateTimeString(7), "07s"},
      {ToShortDateTimeString(125), "02:05"},
      {ToShortDateTimeString(3725), "01:02:05"},
      {ToShortDateTimeString(36000), "10:00:00"},
  };
  for (const auto& [text, expected] : cases) EXPECT_EQ(text, expected);
  EXPECT_EQ(SecondsToTicks(3), 30'000'000);
  // 1.5 has an exact float value, so plain equality is enough here.
  EXPECT_EQ(TicksToSeconds(15'000'000), 1.5f);
}

}  // namespace
}  // namespace game
