/*
 * Answers questions about the main camera, starts its shaking effects, and registers the camera's
 * component and config classes. Without a CameraVFXController the shakes do nothing, and without a
 * camera no object counts as on screen.
 */
#include "battle/camera/camera_extensions.h"

#include "battle/camera/camera_light_point.h"
#include "battle/camera/camera_state_controller.h"
#include "battle/camera/camera_vfx_controller.h"
#include "battle/camera/home_camera_controller.h"
#include "platform/assets/asset_types.h"
#include "platform/scene/component_classes.h"
#include "platform/world/camera.h"

namespace game::camera {

Ref<Camera> CameraExtensions::GetCamera() { return Camera::Main(); }

bool CameraExtensions::IsObjectOnScreen(const Vector3& objectPosition, bool checkDistance) {
  constexpr float kMinimumDistance = 100;
  const auto camera = GetCamera();
  if (!camera) return false;
  const auto point = camera->WorldToViewportPoint(objectPosition);
  // Viewport points run from 0 to 1 across the view; the edges themselves don't count.
  if (point.x > 0 && point.x < 1 && point.y > 0 && point.y < 1) return true;
  // Outside the view, an object 80 units from the camera still counts, but only if checkDistance
  // is set; 100 is the limit, included.
  return checkDistance && Distance(camera->GetTransform()->Position(), objectPosition) <= kMinimumDistance;
}

void CameraExtensions::Shake() {
  if (const auto effects = CameraVFXController::Instance()) effects->PlayDestruct();
}

void CameraExtensions::ShakeHq() {
  if (const auto effects = CameraVFXController::Instance()) effects->PlayHqDestruct();
}

void RegisterCameraClasses() {
  ComponentClasses::Register<HomeCameraController, CameraShakeController, CameraVFXController, CameraLightPoint,
                             CameraStateController>();
  AssetTypes::Register<HomeCameraControllerConfigContainer>();
}

}  // namespace game::camera
