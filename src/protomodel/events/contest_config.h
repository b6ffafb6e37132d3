// A contest: ranked or what-if matches for a span of time.
#pragma once

#include <optional>

#include "protomodel/events/contest.proto.h"

namespace protomodel::events {

// Between its start and its end a contest can be played in windows that repeat. Times are in Unix milliseconds; "now"
// is the time service's, asked anew by each call.
struct ContestConfig final : ContestConfigFields {
  bool IsFeatured() const;  // announced, not yet begun
  bool IsActive() const;
  bool IsReadyToPlay() const;  // active and within a window

  // The end of the window that began last, and the start of the next one; the contest's start before it begins. Without
  // windows it can be played until the contest ends.
  std::int64_t GetPlayableEndTimeMilli() const;
  std::int64_t GetNextPlayableTimeMilli() const;

  // The first window that begins after the given time; nullopt when the contest ends before it. Where windows don't
  // repeat it is always the contest's start.
  std::optional<std::int64_t> TryGetNextPlayableTime(std::int64_t currentTime) const;
};

}  // namespace protomodel::events
