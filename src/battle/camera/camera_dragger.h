// Moves the camera's rig over the map. While it is dragged the rig follows the pointer at once; otherwise it nears a
// target, which glides, pans and look-at moves shift.
#pragma once

#include <memory>

#include "platform/scene/math.h"
#include "platform/scene/ref.h"

namespace game {
class Camera;
class Transform;
}  // namespace game
namespace game::battle {
class IDesktopInput;
}

namespace game::camera {

class CameraBounder;
class FrustumCornersProjector;
struct HomeCameraControllerConfig;

// The state that the controller and the dragger share.
struct CameraControllerState {
  bool isPinching = false;
  bool canProcessClick = true;  // false once the current touch has dragged or zoomed
  bool ignoreBlocking = false;  // a look-at move goes on although input is blocked
};

class CameraDragger {
 public:
  // The desktop input is null on a phone.
  void Init(CameraControllerState& state, CameraBounder& bounder, const FrustumCornersProjector& projector,
            std::weak_ptr<battle::IDesktopInput> desktopInput);
  void ApplyConfig(const HomeCameraControllerConfig& config);

  // Once a frame each: the first reads the fingers and the drag button, the second moves the rig towards its target.
  void Process(bool isOverUiObject, Vector2 mousePosition, float mouseMoveSpeed, const Vector3& cameraMoveInputValue);
  void Update();

  void LookAt(const Vector3& newPosition);
  void StopInertia();
  void AbandonDrag();  // without a glide
  void SendIsDragOverEvent();

  // A drag is announced once it has lasted so long and gone so far.
  void SetDragParams(float time, float delta);
  void SetDragInertiaTime(float time) { _dragInertiaTime = time; }

  void Visit(Fields& fields);

 private:
  void StartDrag(Vector2 pointer);
  void LeaveRoll(Vector2 finger);
  void MoveDrag(Vector2 pointer, float speed);
  void StopDrag(bool isButtonUp);
  void HeadFor(const Vector3& target, float time);
  Vector3 GroundPointAt(Vector2 screenPoint) const;

  float _lookAtInertiaTime = 0.4f;
  float _dragInertiaTime = 0.4f;
  Ref<Transform> _cameraAnchor;
  Ref<Camera> _camera;
  Vector2 _dragStartOffset;  // added to the pointer within the first tenth of a second
  float _dragEventTimeThreshold = 0;
  float _dragEventDeltaThreshold = 1;

  CameraControllerState* _state = nullptr;
  CameraBounder* _bounder = nullptr;
  const FrustumCornersProjector* _projector = nullptr;
  std::weak_ptr<battle::IDesktopInput> _desktopInput;

  Vector3 _inertiaPosition;
  Vector3 _inertiaVelocity;
  float _currentInertiaTime = 0;

  std::size_t _lastTouchCount = 0;
  Vector2 _dragPosStart;
  Vector3 _dragStartCamPos;
  Vector3 _dragVelocity;
  float _timeSinceDragStart = 0;
  bool _isDrag = false;
  bool _isRolling = false;  // a finger that hasn't moved farther yet
  bool _isDragEventSent = false;
};

}  // namespace game::camera
