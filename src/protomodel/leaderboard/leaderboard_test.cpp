/*
 * Checks the choice of a tier with keys given out of order, for places below, on, between and
 * beyond them.
 */
#include <gtest/gtest.h>

#include "protomodel/leaderboard/event_leaderboard_config.h"
#include "protomodel/runtime/json.h"

namespace protomodel::leaderboard {
namespace {

TEST(EventLeaderboardConfigTest, TheNarrowestTierCounts) {
  auto config = FromJson<EventLeaderboardConfig>(R"({"rewardsByPlace": {
    "10": {"accumulatedRewards": "ten"}, "0": {"accumulatedRewards": "rest"},
    "1": {"accumulatedRewards": "one"}, "3": {"accumulatedRewards": "three"}}})");
  // Places -1 and 0 find key 0 in the search itself, while 11 gets there by the fallback.
  for (const auto& [place, reward] : {std::pair(-1, "rest"),
                                      {0, "rest"},
                                      {1, "one"},
                                      {2, "three"},
                                      {3, "three"},
                                      {4, "ten"},
                                      {10, "ten"},
                                      {11, "rest"}})
    EXPECT_EQ(config.GetAccumulateRewardsForPlaceRaw(place), reward) << place;
  // Without key 0, a place beyond the last tier gets an empty text.
  config.rewardsByPlace.Remove(0);
  EXPECT_EQ(config.GetAccumulateRewardsForPlaceRaw(11), "");
}

}  // namespace
}  // namespace protomodel::leaderboard
