/*
 * Turns fingers, the mouse button and keyboard movement into positions of the camera's anchor.
 * Process takes a drag from its start through its movement to its stop, and sets a target; Update
 * then eases the anchor towards that target. MoveDrag puts anchor and target on the same point, so
 * there is nothing to ease until StopDrag or LookAt picks a new target. Init must come first,
 * since the state, bounder and projector are used without a check.
 */
#include "battle/camera/camera_dragger.h"

#include <algorithm>

#include "battle/camera/camera_bounder.h"
#include "battle/camera/home_camera_controller_config.h"
#include "battle/contracts/desktop_input.h"
#include "battle/contracts/field_fingers.h"
#include "platform/input/touches.h"
#include "platform/scene/transform.h"
#include "platform/tasks/frame_loop.h"
#include "platform/world/camera.h"
#include "ui/screens/screen_events.h"
#include "ui/windows/ui_service.h"

namespace game::camera {
namespace {

void AnnounceDrag(bool isDragging) {
  UIService::RaiseNew<CameraDragStateChanged>([=](CameraDragStateChanged& event) { event.value = isDragging; });
}

}  // namespace

void CameraDragger::Init(CameraControllerState& state, CameraBounder& bounder, const FrustumCornersProjector& projector,
                         std::weak_ptr<battle::IDesktopInput> desktopInput) {
  _state = &state;
  _bounder = &bounder;
  _projector = &projector;
  _desktopInput = std::move(desktopInput);
  _currentInertiaTime = _lookAtInertiaTime;
  // Without this the first Update would pull the anchor towards the origin.
  _inertiaPosition = _cameraAnchor->Position();
}

void CameraDragger::ApplyConfig(const HomeCameraControllerConfig& config) {
  _lookAtInertiaTime = config.LookAtInertiaTime;
  _dragInertiaTime = config.DragInertiaTime;
}

void CameraDragger::Process(bool isOverUiObject, Vector2 mousePosition, float mouseMoveSpeed,
                            const Vector3& cameraMoveInputValue) {
  const auto fingers = battle::FieldFingers();
  const auto desktop = _desktopInput.lock();
  const bool isButtonDown = desktop && desktop->CameraDragStarted();
  const bool isButtonUp = desktop && desktop->CameraDragCancelled();
  const bool isFingerDown = std::ranges::any_of(fingers, &Finger::Down);
  // False without fingers, as all_of holds for an empty list.
  const bool isFingerUp = !std::ranges::all_of(fingers, &Finger::Set);
  // Stores the new count and compares the old one, so it is true only in the frame of the change.
  const bool haveFingersChanged = std::exchange(_lastTouchCount, fingers.size()) != fingers.size();

  if (((haveFingersChanged && !fingers.empty()) || isButtonDown) && !isOverUiObject) {
    // A new touch halts a glide near where the view is now.
    _inertiaPosition = _cameraAnchor->Position();
    _isDrag = false;
  }
  if (fingers.empty() && (haveFingersChanged || isButtonUp)) _state->canProcessClick = true;
  if (desktop && desktop->IsKeyboardAvailable())
    _inertiaPosition = _bounder->ClampByBorders(_inertiaPosition + cameraMoveInputValue);

  // Where frames are slow, a swipe may be over within one. In longer drags a finger's roll as it lifts doesn't count.
  const bool isSwipe =
      (isFingerUp || isButtonUp) && _timeSinceDragStart == 0 && std::ranges::none_of(fingers, &Finger::Tap);
  if (_isRolling) LeaveRoll(mousePosition);
  // Must precede StopDrag, which takes its glide from the velocity that MoveDrag measures;
  // otherwise a swipe within one frame would move nothing.
  if (_isDrag && isSwipe && !_isRolling && !_state->isPinching) MoveDrag(mousePosition, mouseMoveSpeed);
  const bool isHeld = !fingers.empty() || (desktop && desktop->CameraDragInProgress());
  if (_isDrag && (_state->isPinching || isFingerUp || isButtonUp || !isHeld))
    StopDrag(fingers.size() <= 1 && (isFingerUp || isButtonUp));
  if (_isDrag && !_isRolling) MoveDrag(mousePosition, mouseMoveSpeed);
  // Comes after the stop above, so a press in the frame that ends one drag can begin the next.
  if (!isOverUiObject && ((!_isDrag && isFingerDown) || isButtonDown)) {
    StartDrag(isButtonDown ? desktop->CameraDragStart() : mousePosition);
    _isRolling = !isButtonDown;
  }
  if (_isDrag && isButtonDown && !isHeld) {  // It is up again already. Fingers are seen in two frames at least.
    MoveDrag(mousePosition, mouseMoveSpeed);
    StopDrag(true);
  }
  if (!_isDrag) SendIsDragOverEvent();
}

void CameraDragger::Update() {
  // Targets of glides and looks may lie beyond the map; a drag has clamped its own already.
  if (!_isDrag) _inertiaPosition = _bounder->ClampByBorders(_inertiaPosition);
  const auto position =
      SmoothDamp(_cameraAnchor->Position(), _inertiaPosition, _inertiaVelocity, _currentInertiaTime, GameTime::Delta());
  if (position != _cameraAnchor->Position()) _cameraAnchor->SetPosition(position);
  if (Distance(position, _inertiaPosition) < 1) _state->ignoreBlocking = false;
}

// The tap that asks for this look may count as a drag, whose regular end would send the camera back.
void CameraDragger::LookAt(const Vector3& newPosition) {
  _isDrag = false;
  HeadFor(newPosition, _lookAtInertiaTime);
}

void CameraDragger::StopInertia() {
  // Target and anchor get the same clamped point and the velocity goes, so Update has nothing left
  // to ease.
  _inertiaPosition = _bounder->ClampByBorders(_cameraAnchor->Position());
  _inertiaVelocity = {};
  _cameraAnchor->SetPosition(_inertiaPosition);
}

void CameraDragger::AbandonDrag() {
  _isDrag = false;
  SendIsDragOverEvent();
}

void CameraDragger::SendIsDragOverEvent() {
  // The exchange clears the mark, so the end is sent once per announced drag, although Process
  // calls this in each frame without a drag.
  if (std::exchange(_isDragEventSent, false)) AnnounceDrag(false);
}

void CameraDragger::SetDragParams(float time, float delta) {
  _dragEventTimeThreshold = time;
  _dragEventDeltaThreshold = delta;
}

void CameraDragger::StartDrag(Vector2 pointer) {
  _dragVelocity = _inertiaVelocity = {};
  // MoveDrag reckons from these two points, not from the last frame, so small errors don't add up.
  _dragStartCamPos = _cameraAnchor->Position();
  _dragPosStart = pointer;
  _timeSinceDragStart = 0;
  _isDrag = true;
}

// A finger rolls in most taps, and their orders mustn't move the view. Once it goes farther, the view follows from
// there on, without a leap.
void CameraDragger::LeaveRoll(Vector2 finger) {
  const auto way = finger - _dragPosStart;
  _isRolling = Length(way) <= Touches::Roll();
  // With a roll of 10 and a way of 12 the start shifts by 10 towards the finger, and the view
  // follows only the remaining 2.
  if (!_isRolling) _dragPosStart = _dragPosStart + way * (Touches::Roll() / Length(way));
}

void CameraDragger::MoveDrag(Vector2 pointer, float speed) {
  _state->canProcessClick = false;
  // The offset grows in: half of it after 0.05 s, all of it from 0.1 s on.
  const auto offset = _dragStartOffset * Clamp01(_timeSinceDragStart * 10);
  const auto dragged = (GroundPointAt(pointer + offset) - GroundPointAt(_dragPosStart)) * speed;
  _inertiaPosition = _bounder->ClampByBorders(_dragStartCamPos - dragged);
  const auto step = _inertiaPosition - _cameraAnchor->Position();
  _cameraAnchor->SetPosition(_inertiaPosition);
  // A frame of 0.01 s changes the velocity by a third of the difference, one of 0.03 s or more
  // replaces it.
  constexpr float kSmoothingTime = 0.03f;  // Between two reports of a mouse there may be several frames.
  if (const float frameTime = GameTime::Delta(); frameTime > 0)
    _dragVelocity += (step * (1 / frameTime) - _dragVelocity) * std::min(frameTime / kSmoothingTime, 1.0f);

  const bool isClearlyADrag =
      _timeSinceDragStart >= _dragEventTimeThreshold && Length(dragged) >= _dragEventDeltaThreshold;
  if (isClearlyADrag && !std::exchange(_isDragEventSent, true)) AnnounceDrag(true);
  // Added last, so 0 still tells isSwipe in Process that the drag hasn't moved yet.
  _timeSinceDragStart += GameTime::Delta();
}

// The last movement goes on for the glide time.
void CameraDragger::StopDrag(bool isButtonUp) {
  auto glide = _dragVelocity * _dragInertiaTime;
  if (Dot(glide, glide) < Touches::Dpi() / 500 && _state->canProcessClick && isButtonUp) glide = {};
  glide.y = 0;
  HeadFor(_cameraAnchor->Position() + glide, _dragInertiaTime);
  _isDrag = false;
}

void CameraDragger::HeadFor(const Vector3& target, float time) {
  _inertiaPosition = target;
  _currentInertiaTime = time;
  // The speed that covers the way in the given time: 8 units in 0.4 s give 20 a second. A time of
  // 0 must not divide.
  _inertiaVelocity = time > 0 ? (target - _cameraAnchor->Position()) / time : Vector3();
}

Vector3 CameraDragger::GroundPointAt(Vector2 screenPoint) const {
  return _projector->GetPointAtGround(_camera->ScreenPointToRay(screenPoint));
}

void CameraDragger::Visit(Fields& fields) {
  fields("_lookAtInertiaTime", _lookAtInertiaTime);
  fields("_dragInertiaTime", _dragInertiaTime);
  fields("_cameraAnchor", _cameraAnchor);
  fields("_camera", _camera);
  // This key has no underscore, unlike the member; Fields is given the string, so renaming it
  // changes the key.
  fields("dragStartOffset", _dragStartOffset);
  fields("_dragEventTimeThreshold", _dragEventTimeThreshold);
  fields("_dragEventDeltaThreshold", _dragEventDeltaThreshold);
}

}  // namespace game::camera
