#pragma once

#include "platform/scene/component.h"

namespace game::camera {
class HomeCameraController;
}

namespace game::views {

// Tells the battle which ground the camera shows, so that nothing else has to be predicted.
class SimPredictionCullingUpdater final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnLateFrame() override;

 private:
  Ref<camera::HomeCameraController> _cameraController;
};

}  // namespace game::views
