/*
 * Blends a transform's local pose between two settings. SetState picks the target, OnFrame moves a
 * linear value towards its 0 or 1, and SetValue turns that value into a pose through the curve.
 */
#include "battle/camera/camera_state_controller.h"

#include "platform/scene/space_math.h"
#include "platform/tasks/frame_loop.h"

namespace game::camera {

void CameraStateController::SetState(State state, bool immediately) {
  if (state == _state) return;
  _state = state;
  // A time of zero or less must jump here, since OnFrame divides by it.
  if (immediately || _switchStateTime <= 0) SetValue(EndValue());
}

void CameraStateController::OnFrame() {
  // With a switch time of 2 and a frame of 0.1 s, the value moves by 0.05.
  if (_value != EndValue()) SetValue(Clamp01(MoveTowards(_value, EndValue(), GameTime::Delta() / _switchStateTime)));
}

void CameraStateController::SetValue(float value) {
  _value = value;
  const float part = _easying.Evaluate(value);
  _cameraTransform->SetLocalPosition(Lerp(_baseShift, _secondShift, part));
  _cameraTransform->SetLocalRotation(Slerp(_baseRotation, _secondRotation, part));
}

void CameraStateController::Visit(Fields& fields) {
  fields("_switchStateTime", _switchStateTime);
  fields("_cameraTransform", _cameraTransform);
  fields("_easying", _easying);
  fields("_baseRotation", _baseRotation);
  fields("_baseShift", _baseShift);
  fields("_secondRotation", _secondRotation);
  fields("_secondShift", _secondShift);
}

}  // namespace game::camera
