/*
 * Answers questions of geometry about the map: its bounds, free room for a squad, the nearest
 * point of a collider and the zone of another team. The spawn search gathers a circle for each
 * path finder and obstacle once, then tests the start and the rings around it against that list.
 * Map size and ground level come from the frame's runtime config, and nothing is kept between
 * calls.
 */
#include "simulation/movement/position_utils.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <memory_resource>
#include <vector>

#include "platform/lockstep/frame.h"
#include "platform/lockstep/physics/physics_system.h"
#include "platform/lockstep/transform.h"
#include "simulation/flow/players.h"
#include "simulation/flow/teams.h"
#include "simulation/model/runtime_config.h"
#include "simulation/movement/forbidden_zone.h"
#include "simulation/movement/nav_ground.h"
#include "simulation/spatial/circle.h"

namespace game::simulation {
namespace {

constexpr FP kSquadRadius = 4;
constexpr FP kEdgeOfForbiddenZone = 0.5_fp;
constexpr std::int32_t kRingWidth = 8;
constexpr std::size_t kUsualCircles = 500;  // more of them take memory from the heap

// In radians, the same for all steps of a turn.
FP StepOfTurn(std::int32_t steps) { return FP::kPi * 2 / steps; }

// The list lives in the caller's memory, which must outlast it. The reserve claims room for 500
// circles at once, so up to that many never move.
std::pmr::vector<Circle> FindWhatStandsAround(const Frame& frame, std::pmr::memory_resource& memory) {
  std::pmr::vector<Circle> circles(&memory);
  circles.reserve(kUsualCircles);
  for (const auto [entity, finder, transform] : frame.Filter<PathFinder, Transform3D>())
    circles.push_back({transform.position.XZ(), GetAgentConfig(frame, finder).avoidanceRadius});
  for (const auto [entity, obstacle, transform] : frame.Filter<AvoidanceObstacle, Transform3D>())
    circles.push_back({transform.position.XZ(), obstacle.radius});
  return circles;
}

FPVector3 ClosestPoint(const Shape3D& shape, FPVector3 point) {
  const Transform3D place{shape.position, shape.rotation};
  auto local = place.ToLocal(point);
  if (shape.type == ShapeType::Sphere) {
    if (local.Length() > shape.radius) local = local.Normalized() * shape.radius;
  } else if (shape.type == ShapeType::Box) {
    // In the box's own space its faces lie at plus and minus half the extents, so it is enough to
    // clamp each axis. A point inside stays as it is.
    const auto half = shape.extents / 2;
    local = {Clamp(local.x, -half.x, half.x), Clamp(local.y, -half.y, half.y), Clamp(local.z, -half.z, half.z)};
  } else {
    // Other shapes count as a single point, the shape's position.
    local = {};
  }
  return place.ToWorld(local);
}

}  // namespace

FPBounds2 GetMapSize(const Frame& frame) {
  const auto half = FP(frame.Setup<RuntimeConfig>().mapSize) / 2;
  return {{}, {half, half}};
}

FPVector3 ClampToMap(const Frame& frame, FPVector3 position) {
  const auto half = GetMapSize(frame).extents.x;
  const auto ground = frame.Setup<RuntimeConfig>().mapGroundLevel;
  // With a map 100 wide and the ground at 0, x and z end within 50 either way and the height
  // within 100.
  return {Clamp(position.x, -half, half), Clamp(position.y, ground - half * 2, ground + half * 2),
          Clamp(position.z, -half, half)};
}

FPVector3 AttachToTerrain(const Frame& frame, FPVector3 position) {
  return {position.x, frame.Setup<RuntimeConfig>().mapGroundLevel, position.z};
}

// The start, then rings around it, as far as they can reach the map.
FPVector3 FindFreeSpawnPoint(const Frame& frame, FPVector3 startPosition) {
  const auto start = startPosition.XZ();
  alignas(Circle) std::array<std::byte, kUsualCircles * sizeof(Circle)> room;
  std::pmr::monotonic_buffer_resource memory(room.data(), room.size());
  const auto others = FindWhatStandsAround(frame, memory);
  const auto isFree = [&](FPVector2 place) {
    return std::ranges::none_of(others,
                                [&](const Circle& other) { return other.Intersects(Circle{place, kSquadRadius}); });
  };
  if (isFree(start)) return FPVector3::FromXZ(start);
  const auto map = GetMapSize(frame);
  // Ring 1 tests 6 places 8 away and ring 2 tests 12 places 16 away, so neighbours in a ring stay
  // about 8 apart. On a map 100 wide the last ring is 12, at 96.
  for (std::int32_t ring = 1; ring * kRingWidth <= frame.Setup<RuntimeConfig>().mapSize; ++ring)
    for (std::int32_t i = 0; i < 6 * ring; ++i) {
      const auto place = start + FPVector2{kRingWidth * ring, 0}.Rotated(StepOfTurn(6 * ring) * i);
      if (map.Contains(place) && isFree(place)) return FPVector3::FromXZ(place);
    }
  return FPVector3::FromXZ(start);
}

FPVector3 GetPointInRadius(std::int32_t pointIndex, std::int32_t totalPointsCount, FPVector3 center, FP radius) {
  // Point 1 of 4 lies a quarter turn from point 0. The count must not be zero, as it divides the
  // full turn.
  return center + FPVector3::FromXZ(FPVector2{radius, 0}.Rotated(StepOfTurn(totalPointsCount) * pointIndex));
}

FPVector3 ClosestPoint(const Frame& frame, const Collider3D& collider, FPVector3 point) {
  if (collider.shape.type != ShapeType::Compound) return ClosestPoint(collider.shape, point);
  const Transform3D place{collider.shape.position, collider.shape.rotation};
  // The parts are placed relative to the compound, so the point is brought into that space once
  // for all of them.
  const auto local = place.ToLocal(point);
  FPVector3 closest;
  auto distance = FP::kMax;
  for (const auto& part : frame.Resolve(collider.parts)) {
    const auto candidate = ClosestPoint(part, local);
    // Of parts that are equally near, the first wins.
    if (SquaredDistance(candidate, local) >= distance) continue;
    closest = candidate;
    distance = SquaredDistance(candidate, local);
  }
  return place.ToWorld(closest);
}

std::pair<FPVector3, FP> GetForbiddenZone(const Frame& frame, PlayerRef player) {
  for (const auto [entity, zone, transform, team] : frame.Filter<ForbiddenZone, Transform3D, TeamComponent>())
    if (team.index != GetPlayerTeamIdx(frame, player)) return {transform.position, zone.radius};
  return {};
}

bool IsPositionInsideForbiddenZone(FPVector3 position, const std::pair<FPVector3, FP>& forbiddenZone) {
  const auto& [center, radius] = forbiddenZone;
  // The edge itself is inside, and a difference in height adds to the distance.
  return SquaredDistance(position, center) <= radius * radius;
}

bool IsInEnemyBase(const Frame& frame, PlayerRef player, FPVector2 place) {
  const auto [center, radius] = GetForbiddenZone(frame, player);
  // A zone of radius 10 counts up to 9.5. Without a zone the radius is 0 and the limit negative,
  // which no distance falls below.
  return Distance(place, center.XZ()) < radius - kEdgeOfForbiddenZone;
}

}  // namespace game::simulation
