// How units that walk keep clear of each other.
#pragma once

#include <span>

#include "platform/lockstep/math/vectors.h"

namespace game::lockstep {

// Something round on the ground.
struct RoundObstacle {
  FPVector2 position;
  FPVector2 velocity;  // a tick
  FP radius;
};

// How many ticks someone who walks looks ahead.
inline constexpr int kTicksAhead = 30;

// Which way to go next for someone who wants to go `way` from where he is, at a speed a tick: all of the way where
// nothing crosses it, otherwise a part of it, turned aside. Those that he touches already, or will touch when he gets
// there, are no obstacles.
FPVector2 KeepClear(const RoundObstacle& self, FPVector2 way, FP speed, std::span<const RoundObstacle> others);

}  // namespace game::lockstep
