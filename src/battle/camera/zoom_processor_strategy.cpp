/*
 * Turns zoom input into steps of one value: the distance of the camera's holder, the orthographic
 * size or the field of view. Input becomes a distance for the frame, which piles up until it is
 * worth a step; that step also sets the inertia that later frames play out and fade. The shared
 * steps read and write the value through GetCurrentValue and SetCurrentValue, so each strategy
 * only says where its value lives and how a step is slowed near the limits.
 */
#include "battle/camera/zoom_processor_strategy.h"

#include <cmath>

#include "battle/camera/home_camera_controller_config.h"
#include "platform/scene/space_math.h"
#include "platform/scene/transform.h"
#include "platform/tasks/frame_loop.h"
#include "platform/world/camera.h"

namespace game::camera {
namespace {

// What has piled up must exceed this. Pinches worth 0.04 a frame reach 0.12 in the third frame and
// are processed then.
constexpr float kSmallestInput = 0.1f;
constexpr float kSmallestStep = 0.01f;
// The smoothed input only nears zero, and would take seconds to reach it.
constexpr float kRestingInput = 0.001f;

}  // namespace

// What is left of the way shrinks to nothing. A smoothed step would go on with a long frame's step in the short ones.
void ZoomProcessorStrategy::ApplyMouseScroll(float mouseScrollDelta) {
  // Must also run in frames without scrolling, or the rest of the way is never covered. If 10 are
  // left and shrink to 7, this frame zooms by 3, so that the steps add up to the whole way.
  _scrollLeft += _mouseZoomSpeed * mouseScrollDelta;
  const auto before = _scrollLeft;
  _scrollLeft = SmoothDamp(before, 0, _velocity, _mouseZoomTime, GameTime::Delta());
  _zoomDistance = before - _scrollLeft;
}

bool ZoomProcessorStrategy::NeedsToProcessZoom() const { return std::abs(_unprocessedZoom) > kSmallestInput; }
// Asks only whether the input rests. Whether the value lies outside the resting range is found out
// by SpringBack.
bool ZoomProcessorStrategy::NeedsToProcessZoomBounces() const { return std::abs(_zoomDistance) < kRestingInput; }
bool ZoomProcessorStrategy::IsZoomInertiaNeedToProcess() const {
  return std::abs(_inertiaZoomDistance) > kSmallestStep;
}

void ZoomProcessorStrategy::UpdateZoomInertia(float deltaTime) {
  // The smoothing time is the frame's own length, so the fade is counted in frames, not in
  // seconds. SmoothDamp carries _inertiaZoomSpeed on from call to call.
  _inertiaZoomDistance = SmoothDamp(_inertiaZoomDistance, 0, _inertiaZoomSpeed, deltaTime, deltaTime);
}

void ZoomProcessorStrategy::SetGeneralParams(float mouseZoomFactor, float touchZoomFactor, float inertiaZoomFactor,
                                             float inertiaZoomSpeed, float zoomBouncingSpeed) {
  // A larger factor makes a scroll take longer; _mouseZoomSpeed stays as it was.
  _mouseZoomTime = mouseZoomFactor;
  _touchZoomFactor = touchZoomFactor;
  _inertiaZoomFactor = inertiaZoomFactor;
  _inertiaZoomSpeed = inertiaZoomSpeed;
  _zoomBouncingSpeed = zoomBouncingSpeed;
}

void ZoomProcessorStrategy::Visit(Fields& fields) {
  fields("_mouseZoomSpeed", _mouseZoomSpeed);
  fields("_mouseZoomTime", _mouseZoomTime);
  fields("_touchZoomFactor", _touchZoomFactor);
  fields("_inertiaZoomFactor", _inertiaZoomFactor);
  fields("_zoomBouncingSpeed", _zoomBouncingSpeed);
}

bool ZoomProcessorStrategy::ZoomSlowingDown(float distance, bool isInertia, const AnimationCurve& beforeBounceSlow) {
  const float value = GetCurrentValue();
  const float wanted = value + distance;
  float slow = 1;
  // With a resting limit of 80 and a hard one of 90, a wanted 85 reads the curve at 0.5. If that
  // yields 0.4, a distance of 6 from 79 moves the value by 2.4.
  if (wanted < _resting.min) slow = beforeBounceSlow.Evaluate(InverseLerp(_resting.min, _hard.min, wanted));
  if (wanted > _resting.max) slow = beforeBounceSlow.Evaluate(InverseLerp(_resting.max, _hard.max, wanted));
  const float step = _hard.Clamp(value + slow * distance) - value;
  if (std::abs(step) < kSmallestStep) return false;
  SetCurrentValue(value + step);
  // Inertia is slowed once more than the step, and so dies down sooner near the hard limit. A step
  // of inertia must not set it anew, as UpdateZoomInertia does the fading.
  if (!isInertia) _inertiaZoomDistance = slow * step * _inertiaZoomFactor;
  return true;
}

bool ZoomProcessorStrategy::SpringBack(float tolerance) {
  const float value = GetCurrentValue();
  // Zero inside the resting range, which ends the call below.
  const float gap = _resting.Clamp(value) - value;
  if (std::abs(gap) < tolerance) return false;
  // Covers a share of the gap: with a delta of 0.1 and a speed of 2.5, a quarter, so 88 goes to 86
  // on its way to 80. The clamp keeps a long frame from overshooting.
  SetCurrentValue(value + gap * Clamp01(GameTime::Delta() * _zoomBouncingSpeed));
  return true;
}

void ZoomProcessorByMoving::ApplyConfig(const HomeCameraControllerConfig& config) {
  _mouseZoomSpeed = config.MouseZoomSpeed;
  _mouseZoomTime = config.MouseZoomTime;
  _touchZoomFactor = config.TouchZoomFactor;
  _inertiaZoomFactor = config.InertiaZoomFactor;
  _zoomBouncingSpeed = config.ZoomBouncingSpeed;
  SetDistanceParams(config.MaxZoomDistance, config.MinZoomDistance, config.MaxZoomBouncedDistance,
                    config.MinZoomBouncedDistance);
}

void ZoomProcessorByMoving::SetDistanceParams(float maxZoomDistance, float minZoomDistance,
                                              float maxZoomBouncedDistance, float minZoomBouncedDistance) {
  // The parameters name the maximum first, a ZoomRange the minimum. The current distance isn't
  // clamped to the new range before the next SetCurrentValue.
  _hard = {minZoomDistance, maxZoomDistance};
  _resting = {minZoomBouncedDistance, maxZoomBouncedDistance};
}

void ZoomProcessorByMoving::ProcessZoomBounced() { SpringBack(kSmallestStep); }

void ZoomProcessorByMoving::SetCurrentValue(float value) {
  _zoomCameraDistance = _hard.Clamp(value);
  // Replaces the whole local position, so an offset set elsewhere is lost.
  _cameraHolder->SetLocalPosition(_cameraHolder->LocalRotation() * kVectorForward * -_zoomCameraDistance);
}

bool ZoomProcessorByMoving::ProcessZoom(float distance, bool isInertia) {
  return ZoomSlowingDown(distance, isInertia, _beforeBounceSlow);
}

void ZoomProcessorByMoving::Visit(Fields& fields) {
  ZoomProcessorStrategy::Visit(fields);
  fields("_maxZoomDistance", _hard.max);
  fields("_minZoomDistance", _hard.min);
  fields("_maxZoomBouncedDistance", _resting.max);
  fields("_minZoomBouncedDistance", _resting.min);
  fields("_cameraHolder", _cameraHolder);
  fields("_beforeBounceSlow", _beforeBounceSlow);
}

void ZoomProcessorByOrthographicFov::ProcessZoomBounced() {
  // Left alone, the inertia could push the size outwards again while it springs back.
  if (SpringBack(1)) _inertiaZoomDistance = 0;
}

float ZoomProcessorByOrthographicFov::GetCurrentValue() const { return _camera->OrthographicSize; }
void ZoomProcessorByOrthographicFov::SetCurrentValue(float value) { _camera->OrthographicSize = value; }

// The step grows with the size.
bool ZoomProcessorByOrthographicFov::ProcessZoom(float distance, bool isInertia) {
  const float size = GetCurrentValue();
  const float wanted = size + _hard.PartOf(size) * distance;
  float slow = 1;
  // With the ranges 1 to 12 and 3 to 9, size 6.5 and distance 8 want 10.5. That halves the gap of
  // 4 to a step of 2.
  if (wanted > _resting.max) slow = 1 - (wanted - _resting.max) / (_hard.max - _resting.max);
  if (wanted < _hard.min) slow = 1 - (_hard.min - wanted) / (_resting.min - _hard.min);
  const float gap = _hard.Clamp(wanted) - size;
  if (std::abs(gap) < kSmallestStep) return false;
  // Beyond the hard maximum `slow` falls below 0 (a wanted 13 gives 1 - 4/3) and would turn the
  // step round.
  const float step = Clamp01(slow) * gap;
  SetCurrentValue(size + step);
  if (!isInertia) _inertiaZoomDistance = step * _inertiaZoomFactor;
  return true;
}

void ZoomProcessorByOrthographicFov::Visit(Fields& fields) {
  ZoomProcessorStrategy::Visit(fields);
  fields("_camera", _camera);
  fields("_maxZoomSize", _hard.max);
  fields("_minZoomSize", _hard.min);
  fields("_maxZoomBouncedSize", _resting.max);
  fields("_minZoomBouncedSize", _resting.min);
}

void ZoomProcessorByPerspectiveFov::ProcessZoomBounced() { SpringBack(1); }

float ZoomProcessorByPerspectiveFov::GetCurrentValue() const { return _camera->FieldOfView; }
void ZoomProcessorByPerspectiveFov::SetCurrentValue(float value) { _camera->FieldOfView = value; }

bool ZoomProcessorByPerspectiveFov::ProcessZoom(float distance, bool isInertia) {
  return ZoomSlowingDown(distance, isInertia, _beforeBounceSlow);
}

void ZoomProcessorByPerspectiveFov::Visit(Fields& fields) {
  ZoomProcessorStrategy::Visit(fields);
  fields("_camera", _camera);
  fields("_maxFOV", _hard.max);
  fields("_minFOV", _hard.min);
  fields("_maxBouncedFOV", _resting.max);
  fields("_minBouncedFOV", _resting.min);
  fields("_beforeBounceSlow", _beforeBounceSlow);
}

}  // namespace game::camera
