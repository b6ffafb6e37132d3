#pragma once

#include "platform/scene/transform.h"

namespace game::camera {

// Stays where the battle camera's line of sight crosses an altitude, and keeps its own rotation. Lights hang under it.
class CameraLightPoint final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnFirstFrame() override;
  void OnFrame() override;

 private:
  float _desiredAltitude = 0;
  Ref<Transform> _rootObject;
  Quaternion _defaultRotation;
};

}  // namespace game::camera
