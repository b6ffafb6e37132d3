/*
 * Checks the state and remaining time of a poll around its end.
 */
#include "protomodel/poll/poll.h"

#include <gtest/gtest.h>

#include "framework/testing/fake_clock.h"

namespace protomodel::poll {
namespace {

TEST(PollTest, LastsByTheSynchronizedClock) {
  const struct {
    // The start is 1000, so a lifetime of 100 ends at 1100: one millisecond is left at 1099, and
    // at 1100 the poll is no longer active.
    std::int64_t lifetime, now, remaining;
  } cases[] = {{100, 1'099, 1}, {100, 1'100, 0}, {100, 1'200, -100}, {0, 1'000, 0}, {-1, 999, 0}};
  game::FakeClock clock;
  for (const auto& [lifetime, now, remaining] : cases) {
    Poll poll;
    poll.startTime = 1'000;
    poll.lifetime = lifetime;
    clock.synchronized = now;
    EXPECT_EQ(poll.IsActive(), remaining > 0) << lifetime << " " << now;
    EXPECT_EQ(poll.TimeRemaining(), std::chrono::milliseconds(remaining)) << lifetime << " " << now;
  }
}

}  // namespace
}  // namespace protomodel::poll
