// Places on the map.
#pragma once

#include <utility>

#include "simulation/model/engine.h"

namespace game::lockstep {
struct Collider3D;
}

namespace game::simulation {

FPBounds2 GetMapSize(const Frame& frame);

// The nearest point above the map, and no farther from the ground than the map is wide: one that can be computed with.
FPVector3 ClampToMap(const Frame& frame, FPVector3 position);

// The position on the ground.
FPVector3 AttachToTerrain(const Frame& frame, FPVector3 position);

// The place nearest to the start that has room for a squad; the start where the map is full.
FPVector3 FindFreeSpawnPoint(const Frame& frame, FPVector3 startPosition);

// One of several points that are spread evenly on a circle.
FPVector3 GetPointInRadius(std::int32_t pointIndex, std::int32_t totalPointsCount, FPVector3 center, FP radius);

// Returns the collider's closest point, in its entity's space.
FPVector3 ClosestPoint(const Frame& frame, const Collider3D& collider, FPVector3 point);

// Middle and radius of the first zone that isn't of the player's team; no radius without one.
std::pair<FPVector3, FP> GetForbiddenZone(const Frame& frame, PlayerRef player);
bool IsPositionInsideForbiddenZone(FPVector3 position, const std::pair<FPVector3, FP>& forbiddenZone);
// Whether a place that a client has chosen lies in that zone, at whatever height. Half a metre of its edge doesn't
// count: the client's screen decides with other numbers, and what it allows is never refused.
bool IsInEnemyBase(const Frame& frame, PlayerRef player, FPVector2 place);

}  // namespace game::simulation
