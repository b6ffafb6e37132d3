// The rewards of an event's leaderboard.
#pragma once

#include <string>

#include "protomodel/leaderboard/leaderboard.proto.h"

namespace protomodel::leaderboard {

struct EventLeaderboardConfig final : EventLeaderboardConfigFields {
  // The accumulated rewards of the narrowest tier that holds the place, counted from 1; else those of all places.
  std::string GetAccumulateRewardsForPlaceRaw(int playerPlace) const;
};

}  // namespace protomodel::leaderboard
