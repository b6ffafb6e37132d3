// Helpers of controls that aim at the map: which point lies under the pointer, and whether it may be used.
#pragma once

#include <cstdint>
#include <optional>

#include "platform/lockstep/values.h"
#include "platform/scene/math.h"

namespace game {
class Camera;
}
namespace game::lockstep {
class Frame;
}

namespace game::camera {

// Flags.
enum class PositionBlockCheck : std::uint8_t {
  CheckForbiddenZone = 1,
  CheckNavMesh = 2,
  CheckNearBuildings = 4,
  All = 7
};

struct PlaneTargetingUtil {
  // The point of a flat plane just above the ground that lies under the screen point, or under the middle of the view.
  // Nullopt above the horizon.
  static std::optional<Vector3> RaycastPlane(Vector2 screenPoint, const Camera& camera);
  static std::optional<Vector3> RaycastPlane(const Camera& camera);

  // `radius` is that of the thing which is to be placed.
  static bool IsPositionBlocked(const lockstep::Frame& frame, lockstep::PlayerRef player, const Vector3& position,
                                float radius, PositionBlockCheck mask);

  // The first zone of another team decides alone. Where there is none, every position counts as inside.
  static bool IsInForbiddenZone(const lockstep::Frame& frame, lockstep::PlayerRef player, const Vector3& position,
                                float targetRadius);
  static bool IsOnNavMesh(const lockstep::Frame& frame, const Vector3& position);  // on all meshes of the map
  static bool IsNearBuildings(const lockstep::Frame& frame, lockstep::PlayerRef player, const Vector3& position,
                              float targetRadius);
};

}  // namespace game::camera
