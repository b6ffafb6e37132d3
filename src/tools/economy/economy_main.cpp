/*
 * Reads the options and runs one of two reports. Any option that describes a player leads to the
 * life of that one alone; otherwise three set players are compared and the price list follows. An
 * unknown option or a bad number prints the help to the error stream and ends with 1, before
 * anything is played.
 */
#include <charconv>
#include <iostream>
#include <string_view>
#include <utility>

#include "framework/testing/test_log.h"
#include "platform/core/random.h"
#include "protomodel/clock.h"
#include "tools/economy/life_report.h"
#include "tools/economy/price_list.h"

namespace {

constexpr auto kHelp =
    "Lets invented players live for half a year with the backend's own answers, and weighs all that is sold.\n\n"
    "  game_economy                      three players side by side, and what each thing that is sold brings\n"
    "  game_economy --battles N [--pass] one who fights so often a day, week by week, and what he did with his goods\n"
    "  --victories N                     he wins so many in a hundred battles, whatever his troops are worth\n"
    "  --weeks N                         26\n"
    "  --seed N                          1\n";

int Run(int count, char** arguments) {
  game::economy::Habits habits;
  game::economy::Span span;
  bool isAlone = false;
  for (int i = 1; i < count; ++i) {
    const std::string_view name = arguments[i];
    // Moves i on to the value, so the loop doesn't take it for an option. The whole text has to be
    // a number: "12x" is refused, and so are a missing value and, except for victories, 0.
    const auto readNumber = [&](auto& number, int lowest = 1) {
      const std::string_view text = ++i < count ? arguments[i] : "";
      const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
      return error == std::errc() && end == text.data() + text.size() && std::cmp_greater_equal(number, lowest);
    };
    bool isKnown = true;
    if (name == "--battles")
      isKnown = readNumber(habits.battles);
    else if (name == "--pass")
      habits.buysPass = true;
    else if (name == "--victories")
      isKnown = readNumber(habits.victories.emplace(), 0);
    else if (name == "--weeks")
      isKnown = readNumber(span.weeks);
    else
      isKnown = name == "--seed" && readNumber(span.seed);
    // The weeks and the seed suit both reports, so they don't choose between them.
    isAlone = isAlone || name == "--battles" || name == "--pass" || name == "--victories";
    if (!isKnown) {
      std::cerr << kHelp;
      return 1;
    }
  }
  game::TestLog::Install();  // It swallows the refusals: a player asks for more than he can have.
  if (isAlone) {
    FollowLife(habits, span, std::cout);
    return 0;
  }
  // Battles a day, and for the third player the pass as well.
  CompareLives({{3}, {10}, {4, true}}, span, std::cout);
  std::cout << "\n" << std::flush;
  const protomodel::StoppedClock clock(protomodel::DeviceNow());
  // Seeded after the lives, so that the list doesn't depend on how many random numbers they have
  // drawn.
  game::Random::Seed(span.seed);
  game::economy::TellWhatIsSold(std::cout);
  return 0;
}

}  // namespace

int main(int count, char** arguments) { return Run(count, arguments); }
