/*
 * Checks how MaxBy, keyed by text length, settles a tie between two five-letter words and what it
 * returns for an empty list.
 */
#include "framework/utils/max_by.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace game {
namespace {

TEST(MaxByTest, TheFirstOfTheGreatestWins) {
  const auto size = [](const std::string& text) { return text.size(); };
  EXPECT_EQ(MaxBy(std::vector<std::string>{"one", "three", "seven"}, size), "three");
  EXPECT_EQ(MaxBy(std::vector<std::string>(), size), "");
}

}  // namespace
}  // namespace game
