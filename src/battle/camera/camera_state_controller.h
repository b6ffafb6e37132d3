#pragma once

#include <cstdint>

#include "platform/animation/curve.h"
#include "platform/scene/transform.h"

namespace game::camera {

// Moves a camera between two poses. A switch that is turned round goes back from where it is.
class CameraStateController final : public Component {
 public:
  enum class State : std::uint8_t { Base, Second };

  void SwitchState(bool immediately) { SetState(_state == State::Base ? State::Second : State::Base, immediately); }
  void SetState(State state, bool immediately);
  void Visit(Fields& fields) override;

 protected:
  void OnFrame() override;

 private:
  float EndValue() const { return _state == State::Second ? 1 : 0; }
  void SetValue(float value);

  State _state = State::Base;
  float _value = 0;
  float _switchStateTime = 1;
  Ref<Transform> _cameraTransform;
  AnimationCurve _easying;
  Quaternion _baseRotation;
  Vector3 _baseShift;
  Quaternion _secondRotation;
  Vector3 _secondShift;
};

}  // namespace game::camera
