/*
 * Checks the mastery arithmetic on one small card: the table of gains by level, and the search
 * from a given mastery level for the next one that improves a parameter. In the card's JSON later
 * levels repeat the bonuses already gained, and only a higher currentMasteryLevel marks an
 * improvement.
 */
#include <gmock/gmock.h>

#include "features/mastery/mastery_progression.h"
#include "framework/testing/test_log.h"
#include "meta/testing/test_messages.h"

namespace game::mastery {
namespace {

using ::testing::DoubleNear;
using ::testing::ElementsAre;
using ::testing::Field;

// Range improves at the levels 1 and 3, armour at 1 only.
const char* const kCard = R"({"id": "tank", "unitParameters": {"bonusesByMasteryLevel": {
  "0": {},
  "1": {"bonusByParameterType": {"1": {"multiplicator": 0.1, "currentMasteryLevel": 1}, "2": {"additiveValue": 2, "currentMasteryLevel": 1}}},
  "2": {"bonusByParameterType": {"1": {"multiplicator": 0.1, "currentMasteryLevel": 1}, "2": {"additiveValue": 2, "currentMasteryLevel": 1}}},
  "3": {"bonusByParameterType": {"1": {"multiplicator": 0.2, "currentMasteryLevel": 2}, "2": {"additiveValue": 2, "currentMasteryLevel": 1}}}}}})";

// The tolerance is there because multiples of 0.1 have no exact binary form.
auto Gain(UnitParameter type, double base, double increment) {
  return AllOf(Field(&MasteryGain::Type, type), Field(&MasteryGain::BaseValue, DoubleNear(base, 1e-9)),
               Field(&MasteryGain::Increment, DoubleNear(increment, 1e-9)));
}

TEST(MasteryTest, TheTableSaysWhatEachLevelAdds) {
  TestLog::Install().Clear();
  const CombatValues base{.Armor = 50, .FireRange = 30};
  const auto rows = GetMasteryProgression(base, MessageFrom<CardConfig>(kCard));
  const auto nothing = Gain(UnitParameter::None, 0, 0);
  // Four levels are configured, but level 0 is the starting point and gets no row.
  ASSERT_EQ(rows.size(), 3U);
  EXPECT_THAT(rows[0].Gains, ElementsAre(Gain(UnitParameter::FireRange, 30, 3), Gain(UnitParameter::Armor, 50, 2)));
  EXPECT_THAT(rows[1].Gains, ElementsAre(nothing, nothing));
  // The bonus rises from 0.1 to 0.2 of the base 30, so the value goes from 33 to 36. Armour
  // repeats its bonus and leaves the second place empty.
  EXPECT_THAT(rows[2].Gains, ElementsAre(Gain(UnitParameter::FireRange, 33, 3), nothing));
}

TEST(MasteryTest, AFigureKnowsTheNextLevelThatImprovesIt) {
  const auto card = MessageFrom<CardConfig>(kCard);
  const CombatValues base{.Armor = 30, .FireRange = 30, .ViewRange = 30};
  // At mastery 1 the range is 30 * 1.1 = 33; level 2 repeats parameter level 1, so level 3 is next
  // with 30 * 1.2 = 36. View range has no bonus and stays at 30.
  const struct {
    UnitParameter type;
    int masteryLevel;
    double current, next;
    int parameterLevel, nextMasteryLevel;
  } cases[] = {
      {UnitParameter::FireRange, 0, 30, 33, 0, 1}, {UnitParameter::FireRange, 1, 33, 36, 1, 3},
      {UnitParameter::FireRange, 3, 36, 36, 2, 0}, {UnitParameter::Armor, 1, 32, 32, 1, 0},
      {UnitParameter::ViewRange, 2, 30, 30, 0, 0},
  };
  for (const auto& expected : cases) {
    const auto value = MasteredParameter::Of(base, expected.type, card, expected.masteryLevel);
    EXPECT_DOUBLE_EQ(value.current, expected.current);
    EXPECT_DOUBLE_EQ(value.next, expected.next);
    EXPECT_EQ(value.parameterLevel, expected.parameterLevel);
    EXPECT_EQ(value.nextMasteryLevel, expected.nextMasteryLevel);
  }
}

}  // namespace
}  // namespace game::mastery
