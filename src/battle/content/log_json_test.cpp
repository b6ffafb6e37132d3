/*
 * Checks the order of members and the form of numbers on a small record.
 */
#include "battle/content/log_json.h"

#include <gtest/gtest.h>

#include "simulation/skills/modifiers.h"

namespace game::battle {
namespace {

struct Unit {
  std::string unitId = "rifles";
  lockstep::FP level = lockstep::FP(3) / 2;
  std::vector<simulation::ParamModifier> cards = {{.Multiplier = 2}};

  // Level is visited first but expected last, so neither the order of visits nor a case-sensitive
  // sort would pass.
  void Visit(Fields& fields) {
    fields("Level", level);
    fields("unitId", unitId);
    fields("cards", cards);
  }
};

TEST(LogJsonTest, TheTopFieldLeadsAndNumbersAreTexts) {
  auto json = ToLogJson(Unit(), "unitId");
  // Without whitespace the expected text doesn't depend on the indentation.
  std::erase_if(json, [](char c) { return c == ' ' || c == '\n'; });
  EXPECT_EQ(json, R"({"unitId":"rifles","cards":[{"mult":"2","add":"0"}],"Level":{"value":"1.5"}})");
}

}  // namespace
}  // namespace game::battle
