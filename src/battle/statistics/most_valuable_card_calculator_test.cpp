/*
 * A table of efficiencies and damages walks through the order of the three rules and their limits,
 * and a failing row prints its index.
 */
#include "battle/statistics/most_valuable_card_calculator.h"

#include <gtest/gtest.h>

#include <vector>

namespace game::statistics {
namespace {

TEST(MostValuableCardCalculatorTest, EfficiencyDecidesBeforeDamage) {
  // In the first row B's 3 beats the other 2.5 together, so A's damage doesn't count. In the
  // second, 3 against 3.5 is no majority, and damage decides.
  const struct {
    std::vector<MostValuableCardCalculator::Efficiency> efficiencies;
    std::vector<MostValuableCardCalculator::Damage> damages;
    const char* expected;
  } cases[] = {
      {{{"A", 1}, {"B", 3}, {"C", 1.5}}, {{"A", 100}}, "B"},
      {{{"A", 1}, {"B", 3}, {"C", 2.5}}, {{"A", 100}}, "A"},
      {{{"A", 2}, {"B", 2}}, {{"A", 30}, {"B", 70}}, "B"},
      {{{"A", 2}, {"B", 2}}, {{"A", 40}, {"B", 60}}, "A"},             // both have their 40 %
      {{{"A", 2}, {"B", 2}}, {{"A", 30}, {"B", 40}, {"C", 30}}, "B"},  // exactly 40 % is enough
      {{{"A", 2}, {"B", 2}}, {{"", 90}, {"B", 10}}, "A"},
      {{}, {{"A", 50}, {"B", 50}}, ""},
  };
  for (const auto& row : cases)
    EXPECT_EQ(MostValuableCardCalculator::GetMostValuableCardId(row.efficiencies, row.damages), row.expected)
        << &row - cases;
}

}  // namespace
}  // namespace game::statistics
