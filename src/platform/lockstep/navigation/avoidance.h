// Avoidance, by which units that walk keep clear of each other.
#pragma once

#include <span>

#include "platform/lockstep/navigation/nav_mesh.h"

namespace game::lockstep {

// Something round on the ground.
struct RoundObstacle {
  FPVector2 position;
  FPVector2 velocity;  // a tick
  FP radius;
  bool isSolid = false;  // a building, say; units can pass through each other when they must
};

// How many ticks a walking unit looks ahead.
inline constexpr int kTicksAhead = 30;

// The next step of a unit that wants to go `way` from where it is, at a speed a tick: all of the way where nothing
// crosses it, otherwise a part of it, turned aside, but not off the mesh. Units that it touches already, or will touch
// when it gets there, are no obstacles; to solid ones it comes no nearer than that.
FPVector2 KeepClear(const RoundObstacle& self, FPVector2 way, FP speed, std::span<const RoundObstacle> others,
                    const NavMesh& mesh, const RegionMask& regions);

}  // namespace game::lockstep
