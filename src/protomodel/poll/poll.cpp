/*
 * Tells whether a poll still runs and how long it has left, both measured from the same end time.
 */
#include "protomodel/poll/poll.h"

#include "framework/time/time_service.h"
#include "protomodel/clock.h"

namespace protomodel::poll {

bool Poll::IsActive() const { return EndOf(startTime, lifetime) > SynchronizedNow(); }

game::TimeSpan Poll::TimeRemaining() const {
  return std::chrono::milliseconds(EndOf(startTime, lifetime) - SynchronizedNow());
}

}  // namespace protomodel::poll
