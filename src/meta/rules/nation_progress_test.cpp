/*
 * Checks the split of experience into level, rest and target at the borders of levels with total
 * costs of 100 and 250.
 */
#include <gtest/gtest.h>

#include "meta/rules/nation_progress.h"
#include "meta/testing/test_messages.h"
#include "protomodel/config/config.h"

namespace game {
namespace {

TEST(NationProgressTest, ALevelBeginsAtItsExperienceAndTheLastOneIsFull) {
  const auto config = MessageFrom<Config>(R"({"progressLevels": {
    "0": {}, "1": {"experienceUpCost": 100}, "2": {"experienceUpCost": 250}}})");
  // For example, 175 is past 100 but short of 250: level 1, 175 - 100 = 75 done of 250 - 100 =
  // 150, half of the level. At 900 no level follows, so the target is 0 and the part is 1.
  const struct {
    int experience, level, current, target;
    float part;
  } cases[] = {
      {0, 0, 0, 100, 0}, {99, 0, 99, 100, 0.99f}, {100, 1, 0, 150, 0}, {175, 1, 75, 150, 0.5f}, {900, 2, 650, 0, 1}};
  for (const auto& expected : cases) {
    const auto progress = NationProgress::Of(expected.experience, config);
    EXPECT_EQ(progress.level, expected.level);
    EXPECT_EQ(progress.current, expected.current);
    EXPECT_EQ(progress.target, expected.target);
    EXPECT_FLOAT_EQ(progress.Part(), expected.part);
  }
}

}  // namespace
}  // namespace game
