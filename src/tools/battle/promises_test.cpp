/*
 * Checks card promises in two ways: the first test plays every measurable card through
 * MeasureCards and expects each figure to be kept, and the second calculates from the loaded
 * battle content alone, without a battle.
 */
#include "tools/battle/promises.h"

#include <gmock/gmock.h>

#include "battle/content/battle_content.h"
#include "platform/core/format.h"
#include "simulation/economy/economy_data.h"

namespace game::simulation {
namespace {

TEST(PromiseTest, CardsSayWhatTheirUnitsAndBuildingsDo) {
  const Arena arena;
  // An error logged during a trial fails the test too, but doesn't stop it, so the remaining cards
  // are still measured.
  const auto cards = MeasureCards(arena, [](Severity severity, const std::string& text) {
    if (severity == Severity::Error) ADD_FAILURE() << text;
  });
  // Without this, an empty list would pass the loop below unnoticed.
  EXPECT_THAT(cards, ::testing::Not(::testing::IsEmpty()));
  for (const auto& [card, mastery, promises] : cards)
    for (const auto& promise : promises)
      EXPECT_TRUE(promise.IsKept()) << Format("{0}, mastery {1}: {2} is {3:F1}, not {4:F1}", card, mastery,
                                              promise.figure, promise.does, promise.says);
}

// A share that is lost in the rounding to whole supplies is shown and never taken.
TEST(PromiseTest, ALargeArmyCostsTheShareThatItsBadgeSays) {
  const auto assets = LoadBattleContent();
  std::int32_t stages = 0;
  for (const auto& tier : assets->Find<TierData>("Battle/Rules/Tiers")->data)
    if (const auto* const debuff = assets->Find(tier.stagesData))
      for (const auto& stage : debuff->stages) {
        // Income is rounded up, so the player may lose less than the stated share. With 8 a second
        // and 0.25, 6 remain and 2 are taken, which is 25 percent as stated. With 10, the 7.5 left
        // become 8, and only 20 percent are taken, which fails.
        const auto taken = tier.supplyPerSecond - Ceiling(tier.supplyPerSecond * (1 - stage.supplyDecreaseMultiplier));
        EXPECT_EQ((taken * 100 / tier.supplyPerSecond).ToInt(), (stage.supplyDecreaseMultiplier * 100).ToInt());
        ++stages;
      }
  // Makes sure that the loops found stages to check at all.
  EXPECT_GT(stages, 0);
}

}  // namespace
}  // namespace game::simulation
