/*
 * Pairs each camera setting with the name under which a Fields visitor meets it. The container
 * holds one set for mobile and one for standalone; HomeCameraController::Init copies one of them,
 * so later changes to the container do not reach that camera.
 */
#include "battle/camera/home_camera_controller_config.h"

#include "platform/core/fields.h"

namespace game::camera {

// A new setting needs its own line here, as the visitor meets members only through these calls.
void HomeCameraControllerConfig::Visit(Fields& fields) {
  fields("_defaultZoomNormalized", DefaultZoomNormalized);
  fields("_lookAtInertiaTime", LookAtInertiaTime);
  fields("_dragInertiaTime", DragInertiaTime);
  fields("_mouseZoomSpeed", MouseZoomSpeed);
  fields("_keyboardZoomFactor", KeyboardZoomFactor);
  fields("_mouseZoomTime", MouseZoomTime);
  fields("_touchZoomFactor", TouchZoomFactor);
  fields("_inertiaZoomFactor", InertiaZoomFactor);
  fields("_zoomBouncingSpeed", ZoomBouncingSpeed);
  fields("_maxZoomDistance", MaxZoomDistance);
  fields("_minZoomDistance", MinZoomDistance);
  fields("_maxZoomBouncedDistance", MaxZoomBouncedDistance);
  fields("_minZoomBouncedDistance", MinZoomBouncedDistance);
  fields("_edgeTolerance", EdgeTolerance);
  fields("_edgeMoveSpeed", EdgeMoveSpeed);
  fields("_mouseMoveSpeed", MouseMoveSpeed);
  fields("_keyboardMoveSpeed", KeyboardMoveSpeed);
}

void HomeCameraControllerConfigContainer::Visit(Fields& fields) {
  fields("_mobileConfig", MobileConfig);
  fields("_standaloneConfig", StandaloneConfig);
}

}  // namespace game::camera
