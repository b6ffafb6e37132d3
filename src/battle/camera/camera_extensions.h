// Operations of the battle camera for views, effects and sounds. All of it may be called without a camera.
#pragma once

#include "platform/scene/math.h"
#include "platform/scene/ref.h"

namespace game {
class Camera;
}

namespace game::camera {

struct CameraExtensions {
  static Ref<Camera> GetCamera();
  // With `checkDistance`, whatever is near the camera counts too.
  static bool IsObjectOnScreen(const Vector3& objectPosition, bool checkDistance);

  static void Shake();    // for an explosion or a heavy shot
  static void ShakeHq();  // for the fall of a headquarters
};

// Makes the camera's components and settings known to templates.
void RegisterCameraClasses();

}  // namespace game::camera
