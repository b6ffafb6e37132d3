// A poll that is offered to the player.
#pragma once

#include "platform/core/date_time.h"
#include "protomodel/poll/polls.proto.h"

namespace protomodel::poll {

struct Poll final : PollFields {
  bool IsActive() const;
  game::TimeSpan TimeRemaining() const;  // negative once the poll has ended
};

}  // namespace protomodel::poll
