// The camera's shakes, and the effect that a map hangs under the camera.
#pragma once

#include <vector>

#include "platform/scene/transform.h"

namespace game::camera {

// Each shake draws its values from these ranges.
struct CameraShake {
  float timeMin = 0.1f;  // in seconds: it decays with this time, and lasts twice as long
  float timeMax = 0.15f;
  float ampMin = 0.1f;
  float ampMax = 0.15f;
  float oscillationsMin = 2;  // within that time
  float oscillationsMax = 2.5f;

  void Visit(Fields& fields);
};

// Moves a transform that serves nothing else by the sum of decaying square waves.
class CameraShakeController final : public Component {
 public:
  void AddCameraShake(const CameraShake& settings);  // dropped while shakes are disabled, or too many run
  void SetShakeEnabled(bool isEnabled) { _areShakesEnabled = isEnabled; }
  void Visit(Fields& fields) override;

 protected:
  void OnLateFrame() override;

 private:
  struct Shake {
    float decayTime;
    float amp;
    float freq;
    float time = 0;

    bool IsOver() const { return time > 2 * decayTime; }
    Vector3 OffsetAt(float at) const;
  };

  Ref<Transform> _cameraTransform;
  std::vector<Shake> _activeShakes;
  bool _areShakesEnabled = true;
};

class CameraVFXController final : public Component {
 public:
  static Ref<CameraVFXController> Instance();  // null outside a battle

  void PlayDestruct() { _cameraShakeController->AddCameraShake(_houseDestructShake); }
  void PlayHqDestruct() { _cameraShakeController->AddCameraShake(_hqDestructShake); }
  void SetShakeEnabled(bool isEnabled) { _cameraShakeController->SetShakeEnabled(isEnabled); }

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  Ref<CameraShakeController> _cameraShakeController;
  CameraShake _houseDestructShake;
  CameraShake _hqDestructShake;
};

}  // namespace game::camera
