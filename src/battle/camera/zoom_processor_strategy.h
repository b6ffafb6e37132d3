// The three ways in which the battle camera can zoom. Input may push the zoom beyond a resting range, up to a hard one;
// it springs back when the input ends. The resting range must lie strictly inside the hard one.
#pragma once

#include <utility>

#include "platform/animation/curve.h"
#include "platform/scene/ref.h"

namespace game {
class Camera;
class Transform;
}  // namespace game

namespace game::camera {

struct HomeCameraControllerConfig;

struct ZoomRange {
  float min = 0;
  float max = 0;

  float Clamp(float value) const { return value < min ? min : value > max ? max : value; }
  // Neither of these clamps.
  float PartOf(float value) const { return (value - min) / (max - min); }
  float ValueAt(float part) const { return min + part * (max - min); }
};

// Turns the wheel, keys and pinches into a zoom distance for each frame; a negative one zooms in.
class ZoomProcessorStrategy {
 public:
  virtual ~ZoomProcessorStrategy() = default;

  // In the order in which a frame calls them. Those that zoom return whether the zoom has changed.
  void ApplyMouseScroll(float mouseScrollDelta);
  void ApplyTouch(float touchDelta) { _zoomDistance = _touchZoomFactor * touchDelta; }
  void UpdateZoom() { _unprocessedZoom += _zoomDistance; }
  bool NeedsToProcessZoom() const;
  void SetZoomProcessed() { _unprocessedZoom = 0; }
  // All since the last one: in a short frame a slow pinch zooms by less than needs to be processed.
  bool ProcessZoomDistance() { return ProcessZoom(std::exchange(_unprocessedZoom, 0.0f), false); }
  bool NeedsToProcessZoomBounces() const;
  virtual void ProcessZoomBounced() = 0;
  bool IsZoomInertiaNeedToProcess() const;
  bool ProcessZoomInertia() { return ProcessZoom(_inertiaZoomDistance, true); }
  void UpdateZoomInertia(float deltaTime);

  virtual float GetCurrentValue() const = 0;
  virtual void SetCurrentValue(float value) = 0;
  float GetNormalizedValue() const { return NormalRange().PartOf(GetCurrentValue()); }
  void SetNormalizedValue(float value) { SetCurrentValue(NormalRange().ValueAt(value)); }

  void SetGeneralParams(float mouseZoomFactor, float touchZoomFactor, float inertiaZoomFactor, float inertiaZoomSpeed,
                        float zoomBouncingSpeed);
  void Visit(Fields& fields);

 protected:
  ZoomProcessorStrategy(ZoomRange hard, ZoomRange resting) : _hard(hard), _resting(resting) {}

  virtual bool ProcessZoom(float distance, bool isInertia) = 0;
  virtual ZoomRange NormalRange() const { return _hard; }

  // Outside the resting range the curve slows the step down: it is read at 0 on the resting limit and 1 on the hard
  // one.
  bool ZoomSlowingDown(float distance, bool isInertia, const AnimationCurve& beforeBounceSlow);
  // One frame's step back towards the resting range, unless that is nearer than `tolerance`.
  bool SpringBack(float tolerance);

  ZoomRange _hard;
  ZoomRange _resting;
  float _mouseZoomSpeed = 0;
  float _mouseZoomTime = 0.01f;
  float _touchZoomFactor = 0.1f;
  float _inertiaZoomFactor = 0.2f;
  float _zoomBouncingSpeed = 2.5f;
  float _inertiaZoomDistance = 0;

 private:
  float _zoomDistance = 0;
  float _unprocessedZoom = 0;
  float _scrollLeft = 0;
  float _velocity = 0;
  float _inertiaZoomSpeed = 0;
};

// Moves the camera's holder back along its own axis. The value is the distance.
class ZoomProcessorByMoving final : public ZoomProcessorStrategy {
 public:
  ZoomProcessorByMoving() : ZoomProcessorStrategy({}, {}) {}

  void ApplyConfig(const HomeCameraControllerConfig& config);
  void SetDistanceParams(float maxZoomDistance, float minZoomDistance, float maxZoomBouncedDistance,
                         float minZoomBouncedDistance);

  void ProcessZoomBounced() override;
  float GetCurrentValue() const override { return _zoomCameraDistance; }
  void SetCurrentValue(float value) override;
  void Visit(Fields& fields);

 private:
  bool ProcessZoom(float distance, bool isInertia) override;
  ZoomRange NormalRange() const override { return _resting; }

  Ref<Transform> _cameraHolder;
  AnimationCurve _beforeBounceSlow;
  float _zoomCameraDistance = 0;
};

// The value is the camera's orthographic size.
class ZoomProcessorByOrthographicFov final : public ZoomProcessorStrategy {
 public:
  ZoomProcessorByOrthographicFov() : ZoomProcessorStrategy({1, 12}, {3, 9}) {}

  void ProcessZoomBounced() override;
  float GetCurrentValue() const override;
  void SetCurrentValue(float value) override;
  void Visit(Fields& fields);

 private:
  bool ProcessZoom(float distance, bool isInertia) override;

  Ref<Camera> _camera;
};

// The value is the camera's field of view.
class ZoomProcessorByPerspectiveFov final : public ZoomProcessorStrategy {
 public:
  ZoomProcessorByPerspectiveFov() : ZoomProcessorStrategy({1, 90}, {10, 80}) {}

  void ProcessZoomBounced() override;
  float GetCurrentValue() const override;
  void SetCurrentValue(float value) override;
  void Visit(Fields& fields);

 private:
  bool ProcessZoom(float distance, bool isInertia) override;

  Ref<Camera> _camera;
  AnimationCurve _beforeBounceSlow;
};

}  // namespace game::camera
