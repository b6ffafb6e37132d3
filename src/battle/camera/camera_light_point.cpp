/*
 * Each frame puts its transform where the battle camera's forward ray meets the set height, and
 * puts back the world rotation it had on its first frame.
 */
#include "battle/camera/camera_light_point.h"

#include "battle/camera/home_camera_controller.h"
#include "framework/logging/log_manager.h"
#include "platform/world/camera.h"

namespace game::camera {
namespace {

const LoggerOf<CameraLightPoint> s_log;

}  // namespace

void CameraLightPoint::Visit(Fields& fields) {
  fields("desiredAltitude", _desiredAltitude);
  fields("rootObject", _rootObject);
}

void CameraLightPoint::OnFirstFrame() {
  _defaultRotation = GetTransform()->Rotation();
  // With a controller present, its camera replaces the rootObject that Visit may have supplied.
  if (const auto controller = HomeCameraController::Instance()) _rootObject = controller->GetCamera()->GetTransform();
}

void CameraLightPoint::OnFrame() {
  if (!_rootObject) return s_log.Warning("rootObject is uninitialized");
  const Ray sight{_rootObject->Position(), _rootObject->Forward()};
  GetTransform()->SetPosition(FrustumCornersProjector::GetPointAtHeight(sight, _desiredAltitude));
  // Written each frame, as a turning parent would otherwise turn this too.
  GetTransform()->SetRotation(_defaultRotation);
}

}  // namespace game::camera
