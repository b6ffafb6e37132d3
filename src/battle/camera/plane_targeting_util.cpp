/*
 * Finds the world point under a screen point, and tells whether a player may put something of a
 * given radius at a position. IsPositionBlocked runs up to three checks, picked by flags, against
 * one simulation frame and stops at the first that objects. Nothing is kept between calls.
 * Distances are compared in floats, while the navigation meshes are asked in the simulation's
 * fixed-point numbers.
 */
#include "battle/camera/plane_targeting_util.h"

#include <algorithm>

#include "platform/lockstep/frame.h"
#include "platform/lockstep/navigation/navigation_system.h"
#include "platform/lockstep/transform.h"
#include "platform/lockstep_view/conversions.h"
#include "platform/world/camera.h"
#include "simulation/buildings/building.h"
#include "simulation/combat/detection.h"
#include "simulation/flow/players.h"
#include "simulation/flow/teams.h"
#include "simulation/movement/forbidden_zone.h"

namespace game::camera {
namespace {

using lockstep::Frame;
using lockstep::PlayerRef;
using lockstep::Transform3D;

constexpr Plane kGroundPlane{kVectorUp, {0, 0.1f, 0}};

// Compares squares, which saves the root. Circles that just touch don't overlap: radii 2 and 1 at
// distance 3 ask for 9 < 9. A difference in height counts as distance too.
bool Overlap(const Transform3D& place, lockstep::FP radius, const Vector3& position, float targetRadius) {
  const auto between = ToVector3(place.position) - position;
  const float reach = ToFloat(radius) + targetRadius;
  return Dot(between, between) < reach * reach;
}

}  // namespace

std::optional<Vector3> PlaneTargetingUtil::RaycastPlane(Vector2 screenPoint, const Camera& camera) {
  const auto ray = camera.ScreenPointToRay(screenPoint);
  const auto distance = kGroundPlane.Raycast(ray);
  return distance ? std::optional(ray.GetPoint(*distance)) : std::nullopt;
}

std::optional<Vector3> PlaneTargetingUtil::RaycastPlane(const Camera& camera) {
  return RaycastPlane(camera.PixelRect().Center(), camera);
}

bool PlaneTargetingUtil::IsPositionBlocked(const Frame& frame, PlayerRef player, const Vector3& position, float radius,
                                           PositionBlockCheck mask) {
  using enum PositionBlockCheck;
  const auto asks = [mask](PositionBlockCheck check) {
    return (static_cast<int>(mask) & static_cast<int>(check)) != 0;
  };
  // The mesh check gets no radius: it looks at the centre alone, so the rim may reach beyond the
  // mesh. An empty mask blocks nothing.
  return (asks(CheckForbiddenZone) && IsInForbiddenZone(frame, player, position, radius)) ||
         (asks(CheckNavMesh) && !IsOnNavMesh(frame, position)) ||
         (asks(CheckNearBuildings) && IsNearBuildings(frame, player, position, radius));
}

bool PlaneTargetingUtil::IsInForbiddenZone(const Frame& frame, PlayerRef player, const Vector3& position,
                                           float targetRadius) {
  for (const auto [entity, zone, place, team] :
       frame.Filter<simulation::ForbiddenZone, Transform3D, simulation::TeamComponent>())
    if (!simulation::IsPlayerInTeam(frame, player, team.index))
      return Overlap(place, zone.radius, position, targetRadius);  // deliberately, the first enemy zone decides alone
  return true;  // deliberately, without such a zone everything is forbidden
}

bool PlaneTargetingUtil::IsOnNavMesh(const Frame& frame, const Vector3& position) {
  // The world's z becomes the second coordinate, and the height is dropped.
  const lockstep::FPVector2 point{lockstep::ToFP(position.x), lockstep::ToFP(position.z)};
  // Without any mesh the answer is yes.
  return std::ranges::all_of(lockstep::NavigationSystem::Of(frame).Meshes(), [&](const lockstep::NavMesh& mesh) {
    return mesh.Contains(point, lockstep::RegionMask::All());
  });
}

// An enemy's that nobody sees isn't given away.
bool PlaneTargetingUtil::IsNearBuildings(const Frame& frame, PlayerRef player, const Vector3& position,
                                         float targetRadius) {
  for (const auto [entity, building, place, range] :
       frame.Filter<simulation::Building, Transform3D, simulation::ViewRange>()) {
    if (!Overlap(place, range.occupyRadius, position, targetRadius)) continue;
    // A building without this component, or with an empty player in it, is nobody's and blocks
    // like one's own.
    const auto* const owner = frame.Get<simulation::PlayerComponent>(entity);
    const bool isEnemys = owner && owner->value && !simulation::ArePlayersInSameTeam(frame, owner->value, player);
    // An undetected enemy building is passed over without ending the search, since another
    // building may still block.
    if (!isEnemys || range.IsDetectedBy(frame, player)) return true;
  }
  return false;
}

}  // namespace game::camera
