/*
 * Checks that computed values stay out of copies and comparisons of the message but go along when
 * it is moved.
 */
#include "protomodel/cards/combat_parameters.h"

#include <gtest/gtest.h>

namespace protomodel::cards {
namespace {

TEST(CombatParametersTest, ComputedValuesAreNoPartOfTheMessage) {
  CombatParameters parameters;
  parameters.tier = 2;
  parameters.Values().Health = 100;
  parameters.Values().ViewRange = 5;
  EXPECT_EQ(parameters.GetValue(mastery::UnitParameter::ViewRange), 5);
  EXPECT_EQ(parameters.GetValue(mastery::UnitParameter::SupplyCost), 0);

  const auto copy = parameters;
  EXPECT_EQ(copy.tier, 2);
  // The copy is const and got no values, so this reads the default 0 and not the 100 of the
  // original.
  EXPECT_EQ(copy.Values().Health, 0);
  EXPECT_TRUE(copy == parameters);
  const auto moved = std::move(parameters);
  EXPECT_EQ(moved.Values().Health, 100);
}

}  // namespace
}  // namespace protomodel::cards
