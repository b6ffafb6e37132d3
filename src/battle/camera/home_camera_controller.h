// The battle camera. It stands on the root of a rig:
//
//   root (moves over the map, has the yaw) > pivot (has the pitch) > holder (the zoom moves it back) > shake > camera
//
// Fingers, the mouse, keys and the screen's edges move it once the battle has started.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>

#include "battle/camera/camera_bounder.h"
#include "battle/camera/camera_dragger.h"
#include "battle/camera/home_camera_controller_config.h"
#include "battle/camera/zoom_processor_strategy.h"
#include "framework/locators/battle_services.h"
#include "framework/utils/bool_expression.h"
#include "platform/scene/game_object.h"
#include "platform/tasks/task.h"

namespace game::lockstep {
class Session;
}

namespace game::camera {

enum class ZoomType : std::uint8_t { ByMoving, ByOrthographicFov, ByPerspectiveFov };

// Tilts the camera with the zoom.
class CameraRotator {
 public:
  bool TrySetValue(float newValue, bool force);  // returns whether the pitch was set
  void SetValue(float normalizedZoom);
  void Visit(Fields& fields);

 private:
  Ref<Transform> _cameraTransform;
  AnimationCurve _animationCurve;
  float _minAngle = 0;
  float _maxAngle = 0;
  float _lastValue = 0;
};

class HomeCameraController final : public Component, public Implements<IBattleService> {
 public:
  static Ref<HomeCameraController> Instance();  // null outside a battle

  Ref<Camera> GetCamera() const { return _camera; }
  float CurrentZoom() const { return Zoom().GetCurrentValue(); }
  float NormalizedZoom() const { return Zoom().GetNormalizedValue(); }  // 0 is near; it overshoots a little

  // Brings the target to the middle of the view, as far as the map's bounds allow. While a condition blocks the input
  // the call is dropped, unless it ignores blocking.
  void LookAt(const Vector3& targetPosition, bool immediately, bool ignoreBlocking);
  void Rotate(const Quaternion& rotation);
  void StopMovement();

  void InitializeZoom();  // sets the zoom and the pitch with which a battle begins
  void SetCameraValue(float zoom) { Zoom().SetCurrentValue(zoom); }
  // Both end with the camera, or when they are done.
  Task<> SetCameraZoomNormalizedSmoothly(float zoom, float sec);
  Task<> SetCameraZoomSmoothly(float zoom);

  bool IsInputActive() const { return _isInputEnabled && _allowPlayerInput.Invoke(); }
  void SetActiveInput(bool isActive);
  // Input needs this condition for as long as the subscription lives.
  Subscription SetActiveInputAdditive(std::function<bool()> isInputActive);

  // Keeps the middle of the view inside the object's collider, which must lie on the layer of additional camera bounds.
  // The camera destroys the object when it is replaced or removed.
  void SetAdditionalCameraBounds(Ref<GameObject> bounds);
  void RemoveAdditionalCameraBounds() { SetAdditionalCameraBounds(nullptr); }

  // Corners count from the bottom left, anticlockwise.
  void ProjectFrustumOnGround();
  Vector3 GetProjectedOnGroundCorner(int index);

  void SetDragParams(float time, float delta) { _cameraDragger.SetDragParams(time, delta); }
  void SetDragInertiaTime(float time) { _cameraDragger.SetDragInertiaTime(time); }
  // These two are only for the zoom by moving; with another one they log an error.
  void SetGeneralParams(float mouseZoomFactor, float touchZoomFactor, float inertiaZoomFactor, float inertiaZoomSpeed,
                        float zoomBouncingSpeed);
  void SetDistanceParams(float maxZoomDistance, float minZoomDistance, float maxZoomBouncedDistance,
                         float minZoomBouncedDistance);

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnFrame() override;
  void OnLateFrame() override;
  void OnDestroy() override;

 private:
  void Init();
  void OnGameStarted(lockstep::Session& /*game*/) { Init(); }
  void OnWheel(Vector2 scroll);
  void OnZoomKey(Vector2 direction);

  bool IsUpdating() const;
  void ProcessControls();
  void ReadZoomInput(bool isOverUi);
  void ProcessZoom(Vector2 pointer);
  void KeepInsideAdditionalBounds();
  // The middle of the fingers, or else the mouse.
  Vector2 PointerPosition() const;
  Vector3 PanInput() const;
  Vector2 EdgePanDirection() const;
  Vector3 ViewCentreAt(float height) const;

  ZoomProcessorStrategy& Zoom();
  const ZoomProcessorStrategy& Zoom() const { return const_cast<HomeCameraController*>(this)->Zoom(); }
  bool CheckZoomsByMoving() const;

  Ref<Camera> _camera;
  Ref<HomeCameraControllerConfigContainer> _configContainer;
  ZoomType _zoomType = ZoomType::ByMoving;
  ZoomProcessorByMoving _zoomProcessorByMoving;
  ZoomProcessorByOrthographicFov _zoomProcessorByOrthographicFov;
  ZoomProcessorByPerspectiveFov _zoomProcessorByPerspectiveFov;
  CameraRotator _cameraRotator;
  CameraDragger _cameraDragger;

  HomeCameraControllerConfig _config;
  CameraControllerState _state;
  std::optional<FrustumCornersProjector> _projector;  // these two exist from Init on
  std::optional<CameraBounder> _bounder;
  std::weak_ptr<battle::IDesktopInput> _desktopInput;
  Ref<GameObject> _additionalCameraBounds;
  MultiPredicate _allowPlayerInput{MultiPredicate::Operation::And};
  float _wheelInput = 0;
  float _zoomKeyInput = 0;
  bool _isDesktop = true;
  bool _isInputEnabled = true;
  std::int64_t _inputReturnedInFrame = -1;
  bool _lastInputAllowed = false;
};

}  // namespace game::camera
