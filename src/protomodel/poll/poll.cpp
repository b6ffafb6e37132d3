#include "protomodel/poll/poll.h"

#include "framework/time/time_service.h"
#include "protomodel/clock.h"

namespace protomodel::poll {

bool Poll::IsActive() const { return EndOf(startTime, lifetime) > DeviceNow(); }

game::TimeSpan Poll::TimeRemaining() const {
  return game::FromEpochMilli(EndOf(startTime, lifetime)) - game::DeviceClock::UtcNow();
}

}  // namespace protomodel::poll
