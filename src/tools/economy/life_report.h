// Tables about invented players, for people.
#pragma once

#include <cstdint>
#include <iosfwd>
#include <vector>

#include "tools/economy/player_life.h"

namespace game::economy {

struct Span {
  int weeks = 26;  // which begin with a season
  std::uint32_t seed = 1;
};

// How far each player is in the end, side by side.
void CompareLives(const std::vector<Habits>& players, Span span, std::ostream& out);

// How far the player is after each week, and then where each good came from and what it went for.
void FollowLife(Habits habits, Span span, std::ostream& out);

}  // namespace game::economy
