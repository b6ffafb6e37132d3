#include "tools/battle/promises.h"

#include <gmock/gmock.h>

#include "platform/core/format.h"

namespace game::simulation {
namespace {

TEST(PromiseTest, AUnitDoesWhatItsCardSays) {
  const Arena arena;
  const auto units = MeasureUnits(arena, [](Severity severity, const std::string& text) {
    if (severity == Severity::Error) ADD_FAILURE() << text;
  });
  EXPECT_THAT(units, ::testing::Not(::testing::IsEmpty()));
  for (const auto& [card, mastery, promises] : units)
    for (const auto& promise : promises)
      EXPECT_TRUE(promise.IsKept()) << Format("{0}, mastery {1}: {2} is {3:F1}, not {4:F1}", card, mastery,
                                              promise.figure, promise.does, promise.says);
}

}  // namespace
}  // namespace game::simulation
