/*
 * Runs one table of conditions against a single config and profile, each row at its own time. A
 * row passes through the general checker and the skin checker, and both have to hold for the row
 * to hold.
 */
#include "meta/rules/condition_checker.h"

#include <gmock/gmock.h>

#include "framework/testing/test_log.h"
#include "meta/rules/unit_skins.h"
#include "meta/testing/test_messages.h"
#include "protomodel/clock.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"

namespace game {
namespace {

using protomodel::kDay;
using protomodel::kMinute;

TEST(ConditionCheckerTest, ConditionsHoldOrFail) {
  TestLog::Install();
  // The region eu reaches DE only through dach, maze contains itself, and world has no expression.
  const auto config = MessageFrom<Config>(R"({
    "leagues": [{"points": 0}, {"points": 100}], "battlePasses": {"s": {"endTime": 1000}},
    "unitSkins": {"snow": {"rarity": "Epic"}, "sand": {"rarity": "Rare"}},
    "regions": {"eu": {"countryExpression": "FR|dach"}, "dach": {"countryExpression": "DE|AT"},
                "maze": {"countryExpression": "US|maze"}, "world": {}}})");
  // The ratings add up to 120, which is league 1 because that starts at 100 points. The empty
  // leagueRange therefore fails, as its max of 0 binds.
  const auto profile = MessageFrom<Profile>(R"({
    "info": {"country": "de"}, "rating": {"1": 70, "3": 50}, "battlePass": {"id": "s"},
    "gameInfo": {"priceOfPurchases": 30, "purchasesLast30Days": [{"price": 2}, {"price": 3}]},
    "inventory": {"generals": {"patton": {"level": 4}}, "unitSkins": {"tank": {"availableSkins": ["snow", "sand", "x"]}}}})");
  constexpr auto kWeekly = R"({"lifeTime": {"startTime": 0, "endTime": -1, "periodDays": 7, "durationMin": 60}})";
  // No previous session is given, so it reads as 0 and the time of a row is the time since then.
  constexpr auto kThirdDay = R"({"lastLoginConditions": [{"min": 3, "max": 3}]})";
  // Rows that name no time run at 500, before the battle pass ends at 1000. At 1001 the pass is
  // over and the state no longer binds.
  const struct {
    const char* conditions;
    bool holds;
    std::int64_t now = 500;
  } cases[] = {
      {"{}", true},
      {kWeekly, true, 7 * kDay + 60 * kMinute},
      {kWeekly, false, 7 * kDay + 60 * kMinute + 1},
      {kThirdDay, true, 3 * kDay - 30'000},
      {kThirdDay, false, 3 * kDay + 120 * kMinute},
      {R"({"leagueRange": {}})", false},
      {R"({"leagueRange": {"min": 1, "max": 1}})", true},
      {R"({"ratings": [{"ratingMin": 120, "ratingMax": 120}]})", true},
      {R"({"ratings": [{"nation": "USA", "ratingMin": 51, "ratingMax": 200}]})", false},
      {R"({"cardLevels": [{"id": "patton", "requiredLevelMin": 4, "requiredLevelMax": 4}, {"id": "tank"}]})", true},
      {R"({"purchasesRange": {"min": 30}, "purchasesRangeLast30Days": {"max": 5}})", true},
      {R"({"purchasesRangeLast30Days": {"min": 6}})", false},
      {R"({"battlePassState": "Purchased"})", false},
      {R"({"battlePassState": "Purchased"})", true, 1001},
      {R"({"countryExpression": "EU&!FR&eu"})", true},
      {R"({"countryExpression": "!maze"})", false},
      {R"({"countryExpression": "world"})", true},
      {R"({"countryExpression": "(DE"})", false},
      {R"({"offerSkinConditions": [{"skinId": "snow", "cardId": "jeep", "min": 1, "max": 1}, {"min": 5}]})", true},
      {R"({"offerSkinConditions": [{"cardId": "tank", "skinRarity": "Epic", "min": 2, "max": 9}]})", false},
  };
  for (const auto& [text, holds, now] : cases) {
    // The battle pass check isn't handed the time, so the clock is stopped at the one that
    // SuiteConditions gets.
    const protomodel::StoppedClock clock(now);
    const auto conditions = MessageFrom<protomodel::common::ConditionsConfig>(text);
    // SuiteConditions leaves out the skin conditions, hence the second call.
    EXPECT_EQ(ConditionChecker::SuiteConditions(conditions, now, profile, config) &&
                  SkinConditionsChecker::SuiteSkinConditions(conditions.offerSkinConditions, profile, config),
              holds)
        << text << " at " << now;
  }
}

}  // namespace
}  // namespace game
