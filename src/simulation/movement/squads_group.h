// Squads that move together.
#pragma once

#include "simulation/model/engine.h"

namespace game::simulation {

// Squads that name the same leader form a group; the leader names itself.
struct SquadsGroup {
  FPVector2 direction;
  FPVector2 positionOffset;  // of its place from the leader's; or the place itself, see who made the formation
  FP maxSpeed;               // that all of them can keep
  EntityRef leader;
  void Visit(Fields& fields);
};

struct SquadMovementIdlingTime {
  FP seconds;  // since it last moved
  FPVector3 previousPosition;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
