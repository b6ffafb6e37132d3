/*
 * Tests how many points of attention events ask for and how their look is named. Each row is
 * turned into a profile with one active event, and the count is taken through the profile's own
 * sum, so that the way from the profile down to the event is covered too. The visual ids are asked
 * of the event directly.
 */
#include "protomodel/events/in_game_event.h"

#include <gtest/gtest.h>

#include "framework/testing/fake_clock.h"
#include "platform/core/errors.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "protomodel/runtime/json.h"

namespace protomodel::events {
namespace {

// At 200 points the plain rewards at 100 and 200 wait, collecting one leaves 1, and the premium
// reward at 50 raises 2 to 3. A timer started at 1 for 999 ends at 1000, which is the current
// time, so the draw is free; with 1000 it has a millisecond to go.
TEST(InGameEventTest, RewardsAndFreeDrawsWaitForThePlayer) {
  const game::FakeClock clock(1'000);
  auto config = FromJson<config::Config>(R"({
    "events": {"sprint": {"type": "Sprint"}, "draw": {"type": "Draw"}, "quest": {"type": "Quest"}},
    "sprintEvents": {"sprint": {"visualId": "look", "rewards": {"100": {}, "200": {}, "300": {}},
                                "premiumRewards": {"50": {}, "300": {}}}},
    "eventsCollection": {"draws": {"draw": {"adsSlot": true}}},
    "featureFlags": {"feature_draw_ads": {"isEnabled": true}}})");
  const struct {
    const char* event;
    const char* timers;
    int points;
  } cases[] = {
      {R"({"id": "sprint", "progress": 200})", "{}", 2},
      {R"({"id": "sprint", "progress": 200, "collectedRewards": [100]})", "{}", 1},
      {R"({"id": "sprint", "progress": 200, "isPremium": true})", "{}", 3},
      {R"({"id": "draw"})", "{}", 1},
      {R"({"id": "draw"})", R"({"draw": {"started": 1, "value": 999}})", 1},
      {R"({"id": "draw"})", R"({"draw": {"started": 1, "value": 1000}})", 0},
      {R"({"id": "quest"})", "{}", 0},
      {R"({"id": "unknown"})", "{}", 0},
  };
  for (const auto& [event, timers, points] : cases) {
    const auto profile = FromJson<player::Profile>(R"({"eventsCollection": {"activeEvents": [)" + std::string(event) +
                                                   R"(]}, "timers": )" + timers + "}");
    EXPECT_EQ(profile.CalculateEventsAttentionPointsByType(config), points) << event << timers;
    // A filter that turns down each type leaves nothing to count.
    EXPECT_EQ(profile.CalculateEventsAttentionPointsByType(config, [](auto) { return false; }), 0) << event;
  }
  EXPECT_EQ(FromJson<InGameEvent>(R"({"id": "sprint"})").GetVisualId(config), "look");
  EXPECT_EQ(FromJson<InGameEvent>(R"({"id": "draw"})").GetVisualId(config), "");
  // An event without an id isn't found in the configuration, and this is an error and not an empty
  // look.
  EXPECT_THROW(InGameEvent().GetVisualId(config), game::KeyNotFoundException);
}

}  // namespace
}  // namespace protomodel::events
