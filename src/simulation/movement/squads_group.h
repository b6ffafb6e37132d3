// Squads that move together.
#pragma once

#include <optional>

#include "simulation/model/engine.h"

namespace game::simulation {

// Squads that name the same leader form a group; the leader names itself.
struct SquadsGroup {
  FPVector2 direction;
  FPVector2 positionOffset;  // of its place from the leader's; or the place itself, depending on the formation
  FP maxSpeed;               // that all of them can keep
  EntityRef leader;
  void Visit(Fields& fields);
};

struct SquadMovementIdlingTime {
  FP seconds;  // since it last moved
  FPVector3 previousPosition;
  void Visit(Fields& fields);
};

// The speed of the unit's group, unless the unit may go at its own: alone, in order to attack or help somebody, or when
// it has fallen behind.
std::optional<FP> TryGetMaxSpeedDependsOnPosition(const Frame& frame, EntityRef unit);

// Where the group's leader is going.
std::optional<FPVector2> TryGetSquadsGroupLeaderTarget(const Frame& frame, const SquadsGroup& group);

}  // namespace game::simulation
