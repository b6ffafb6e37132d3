// Orders to move.
#pragma once

#include <span>

#include "simulation/model/engine.h"

namespace game::simulation {

struct MoveOrder {
  FPVector3 target;
  FPVector3 lookDirection;  // at the target; zero for any
  bool attackAllowed = false;
  bool retreat = false;
  bool inCover = false;
};

// Several squads keep a formation on their way.
void MoveSquadsGroup(Frame& frame, std::span<const EntityRef> squads, const MoveOrder& order);

// The position on the ground.
FPVector3 AttachToTerrain(const Frame& frame, FPVector3 position);

}  // namespace game::simulation
