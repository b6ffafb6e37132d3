// Finds points on a map's ground through the main camera. Without a camera, or without ground, they are the origin.
#pragma once

#include <utility>

#include "platform/lockstep/math/vectors.h"
#include "platform/scene/math.h"

namespace game {

struct PathfindingCheatUtils {
  // The marker stands on the ground at the view's centre. While R is held it turns to the mouse.
  static void ToggleMarker();
  static std::pair<Vector3, Quaternion> GetMarkerPosition();  // without a marker, the centre's point

  static lockstep::FPVector3 GetMapPointFromCamera();
  static lockstep::FPVector3 GetMouseGroundPoint();
  static void MoveCameraToMapPoint(lockstep::FPVector3 mapPoint);
};

}  // namespace game
