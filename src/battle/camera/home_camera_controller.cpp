/*
 * Drives the battle camera from player input and from calls by other code. Init runs once, at the
 * start of the session or at the first call that needs it, and builds the projector and the
 * bounder, hooks up desktop input and sets the first zoom. Each frame the controls go to the zoom
 * strategy first and to the dragger second, and then the dragger is updated. The dragger also
 * receives _state in Init, where this class notes pinches, spoiled clicks and looks that ignore
 * blocking.
 */
#include "battle/camera/home_camera_controller.h"

#include "battle/contracts/desktop_input.h"
#include "battle/contracts/field_fingers.h"
#include "battle/contracts/map_settings_holder.h"
#include "battle/contracts/plate.h"
#include "battle/contracts/team_signals.h"
#include "framework/logging/log_manager.h"
#include "framework/services/platform_utils.h"
#include "platform/input/mouse.h"
#include "platform/input/touches.h"
#include "platform/lockstep_view/session_runner.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/screen.h"
#include "platform/world/camera.h"
#include "platform/world/collider.h"
#include "services/settings/settings_controller.h"
#include "simulation/flow/globals.h"
#include "ui/screens/screen_events.h"
#include "ui/windows/ui_service.h"

namespace game::camera {
namespace {

using battle::IDesktopInput;

const LoggerOf<HomeCameraController> s_log;
Ref<HomeCameraController> s_homeCamera;

// The plates over squads don't keep the pointer from the camera, and neither does the control that another finger has
// pressed.
bool IsPointerOverUi() {
  if (!battle::FieldFingers().empty()) return false;
  const auto selected = PointerInput::Selected();
  return selected && !battle::IsPlate(selected);
}

// By how many pixels the fingers have come closer to each other in this frame.
float PinchDelta(const Finger& one, const Finger& other) {
  // The distance before the frame less the distance now: fingers that go from 300 to 280 pixels
  // apart give 20, and spreading fingers give a negative number.
  return Distance(one.ScreenPosition - one.ScreenDelta, other.ScreenPosition - other.ScreenDelta) -
         Distance(one.ScreenPosition, other.ScreenPosition);
}

float EdgeDirection(float position, float screenSize, float tolerance) {
  // With a tolerance of 0.01 on a screen 1920 wide, positions below 19.2 give -1, those above
  // 1900.8 give 1, and the rest 0.
  if (position < tolerance * screenSize) return -1;
  return position > (1 - tolerance) * screenSize ? 1 : 0;
}

Vector3 Flat(const Vector3& v) { return {v.x, 0, v.z}; }

// Held keys and edges have speeds for one frame at 60 a second. This is how many of those the present one lasts.
float ConfiguredFrames() {
  constexpr float kFramesPerSecond = 60;
  // A frame at 30 a second gives 2, so a held key covers the same distance in a second at either
  // rate.
  return GameTime::Delta() * kFramesPerSecond;
}

bool IsBattleDecided() {
  using namespace simulation;
  const auto runner = lockstep::SessionRunner::Default();
  // Without a running session the battle counts as undecided. Any state that comes after Battle in
  // the enum's order counts as decided.
  return runner && runner->IsRunning() &&
         runner->Game().VerifiedFrame().Globals<Globals>().gameState > GameState::Battle;
}

}  // namespace

bool CameraRotator::TrySetValue(float newValue, bool force) {
  // A skipped value does not become _lastValue, so small steps add up: from 0.5, a step to 0.506
  // is skipped, but the next one to 0.512 is applied.
  if (!force && std::abs(newValue - _lastValue) < 0.01f) return false;
  SetValue(newValue);
  return true;
}

void CameraRotator::SetValue(float normalizedZoom) {
  _lastValue = normalizedZoom;
  auto angles = _cameraTransform->LocalAngles();
  // The normalized zoom can overshoot, and so can the curve; the clamp keeps the pitch between the
  // two angles. Yaw and roll stay as they were read.
  angles.x = Lerp(_minAngle, _maxAngle, Clamp01(_animationCurve.Evaluate(normalizedZoom)));
  _cameraTransform->SetLocalAngles(angles);
}

void CameraRotator::Visit(Fields& fields) {
  fields("_cameraTransform", _cameraTransform);
  fields("_animationCurve", _animationCurve);
  fields("_minAngle", _minAngle);
  fields("_maxAngle", _maxAngle);
}

Ref<HomeCameraController> HomeCameraController::Instance() { return s_homeCamera; }

void HomeCameraController::Visit(Fields& fields) {
  fields("_camera", _camera);
  fields("_configContainer", _configContainer);
  fields("_zoomType", _zoomType);
  fields("_zoomProcessorByMoving", _zoomProcessorByMoving);
  fields("_zoomProcessorByOrthographicFov", _zoomProcessorByOrthographicFov);
  fields("_zoomProcessorByPerspectiveFov", _zoomProcessorByPerspectiveFov);
  fields("_cameraRotator", _cameraRotator);
  fields("_cameraDragger", _cameraDragger);
}

void HomeCameraController::OnWake() {
  s_homeCamera = this;
  BattleServices::Register(SharedOf(this));
  lockstep::SessionRunner::Events()->started.Subscribe(this, &HomeCameraController::OnGameStarted);
}

void HomeCameraController::OnDestroy() {
  lockstep::SessionRunner::Events()->started.Unsubscribe(this, &HomeCameraController::OnGameStarted);
  // If another camera has woken since, the static already points to that one, and its registration
  // must stay.
  if (s_homeCamera.Get() == this) BattleServices::Unregister<HomeCameraController>();
}

// Runs when the battle starts, or earlier for code that places the camera before that.
void HomeCameraController::Init() {
  // _bounder marks that Init has run. It has to be set before InitializeZoom below, which calls
  // Init again and would otherwise recurse without end.
  if (_bounder) return;
  _isDesktop = PlatformUtils().IsStandalone();
  if (_configContainer) {
    _config = _isDesktop ? _configContainer->StandaloneConfig : _configContainer->MobileConfig;
    _cameraDragger.ApplyConfig(_config);
    _zoomProcessorByMoving.ApplyConfig(_config);
  }
  // Zooming by moving leaves the camera's own projection as it is.
  if (_zoomType != ZoomType::ByMoving) _camera->IsOrthographic = _zoomType == ZoomType::ByOrthographicFov;

  const auto map = BattleServices::Get<battle::IMapSettingsHolder>();
  _projector.emplace(_camera, map->GetGroundHeight());
  // The projector has to exist first, because the bounder is built with it.
  _bounder.emplace(GetTransform(), Zoom(), *_projector, map->GetBounds());

  if (std::shared_ptr<IDesktopInput> desktop; BattleServices::TryGet(desktop)) {
    // Held weakly, so the camera does not keep the service alive; each use has to lock it and cope
    // with null.
    _desktopInput = desktop;
    desktop->OnCameraZoomPerformed.Subscribe(this, &HomeCameraController::OnWheel);
    desktop->OnCameraZoomKeyboardPerformed.Subscribe(this, &HomeCameraController::OnZoomKey);
    desktop->OnCameraZoomKeyboardCanceled.Subscribe(this, &HomeCameraController::OnZoomKey);
  }
  _cameraDragger.Init(_state, *_bounder, *_projector, _desktopInput);
  InitializeZoom();
}

void HomeCameraController::LookAt(const Vector3& targetPosition, bool immediately, bool ignoreBlocking) {
  if (!ignoreBlocking && !_allowPlayerInput.Invoke()) return;
  Init();
  // IsUpdating reads this too, so the dragger can go on towards the target while input is blocked.
  // It holds until the next LookAt that gets this far.
  _state.ignoreBlocking = ignoreBlocking;
  // The root moves by the gap between the target and the view's centre at the target's height, so
  // pitch and distance need no sums of their own. With the centre at (4, 0, 2) and the target at
  // (10, 0, 5) it moves by (6, 0, 3). Flat keeps the root's height.
  const auto offset = Flat(targetPosition - ViewCentreAt(targetPosition.y));
  const auto position = _bounder->ClampByBorders(GetTransform()->Position() + offset);
  // A gap under 0.04 units is closed at once, as it is not worth a glide.
  if (immediately || Length(offset) < 0.04f) GetTransform()->SetPosition(position);
  _cameraDragger.LookAt(position);
  UIService::RaiseNew<CameraLookAtCalled>();
}

void HomeCameraController::Rotate(const Quaternion& rotation) {
  Init();
  GetTransform()->SetRotation(rotation);
  // The turned view covers other ground, so the limits for the root are worked out anew.
  _bounder->UpdateCameraBounds();
}

void HomeCameraController::StopMovement() {
  if (_bounder) _cameraDragger.StopInertia();
}

void HomeCameraController::InitializeZoom() {
  Init();
  Zoom().SetNormalizedValue(_config.DefaultZoomNormalized);
  Zoom().SetZoomProcessed();
  Zoom().ProcessZoomDistance();
  // TrySetValue could skip a default within 0.01 of the last value, and leave the pitch unset.
  _cameraRotator.SetValue(_config.DefaultZoomNormalized);
}

Task<> HomeCameraController::SetCameraZoomNormalizedSmoothly(float zoom, float sec) {
  const float from = NormalizedZoom();
  for (float time = 0; time < sec; time += GameTime::Delta()) {
    Zoom().SetNormalizedValue(Lerp(from, zoom, Evaluate(Ease::OutQuad, time / sec)));
    co_await NextFrame(DestroyToken());
  }
  // The loop stops short of the end: with sec 1 and frames of 0.4 s its last step is at 0.8, which
  // eases to 0.96. This line sets the exact target. With sec 0 the loop is skipped and the zoom
  // jumps.
  Zoom().SetNormalizedValue(zoom);
}

Task<> HomeCameraController::SetCameraZoomSmoothly(float zoom) {
  for (float part = 0; part < 1; part += 3 * GameTime::Delta()) {
    // The start is read again each frame, so the steps build on each other. The part grows from 0
    // to 1 in about a third of a second.
    SetCameraValue(Lerp(CurrentZoom(), zoom, part));
    co_await NextFrame(DestroyToken());
  }
}

// A drag that loses its input must not glide on when the input returns. The closing scene keeps the camera, whatever
// gesture ends during it. The frame in which a gesture ends is still that gesture's.
void HomeCameraController::SetActiveInput(bool isActive) {
  // The old flag has to be read before it is overwritten: turning on input that is already on must
  // not cost a frame of controls.
  if (isActive && !_isInputEnabled) _inputReturnedInFrame = GameTime::FrameCount();
  _isInputEnabled = isActive && !IsBattleDecided();
  if (!_isInputEnabled) _cameraDragger.AbandonDrag();
}

Subscription HomeCameraController::SetActiveInputAdditive(std::function<bool()> isInputActive) {
  return _allowPlayerInput.Add(std::move(isInputActive));
}

void HomeCameraController::SetAdditionalCameraBounds(Ref<GameObject> bounds) {
  Destroy(std::exchange(_additionalCameraBounds, bounds));
}

void HomeCameraController::ProjectFrustumOnGround() {
  Init();
  _projector->ProjectFrustumOnGround();
}

Vector3 HomeCameraController::GetProjectedOnGroundCorner(int index) {
  Init();
  return _projector->GetCorner(index);
}

void HomeCameraController::SetGeneralParams(float mouseZoomFactor, float touchZoomFactor, float inertiaZoomFactor,
                                            float inertiaZoomSpeed, float zoomBouncingSpeed) {
  if (CheckZoomsByMoving())
    Zoom().SetGeneralParams(mouseZoomFactor, touchZoomFactor, inertiaZoomFactor, inertiaZoomSpeed, zoomBouncingSpeed);
}

void HomeCameraController::SetDistanceParams(float maxZoomDistance, float minZoomDistance, float maxZoomBouncedDistance,
                                             float minZoomBouncedDistance) {
  if (CheckZoomsByMoving())
    _zoomProcessorByMoving.SetDistanceParams(maxZoomDistance, minZoomDistance, maxZoomBouncedDistance,
                                             minZoomBouncedDistance);
}

// Assigned and not summed, so of several wheel events in one frame the last one counts.
void HomeCameraController::OnWheel(Vector2 scroll) { _wheelInput = scroll.y / Mouse::kScrollStep; }
// Stays in force until the next key event, unlike the wheel's value, which OnFrame clears.
void HomeCameraController::OnZoomKey(Vector2 direction) { _zoomKeyInput = direction.y * _config.KeyboardZoomFactor; }

bool HomeCameraController::IsUpdating() const {
  // Without _bounder Init has not run, and the dragger has nothing to work with yet.
  return _bounder && _camera->IsEnabled() && (_state.ignoreBlocking || _allowPlayerInput.Invoke());
}

// A drag ends with the window that opens above it, or it would go on when that has closed.
void HomeCameraController::OnFrame() {
  if (!_allowPlayerInput.Invoke()) _cameraDragger.AbandonDrag();
  if (IsUpdating()) {
    if (_isInputEnabled && _inputReturnedInFrame != GameTime::FrameCount()) ProcessControls();
    // Runs even when the controls are skipped, so a movement already under way does not depend on
    // SetActiveInput.
    _cameraDragger.Update();
  }
  // Cleared on frames without an update as well, or a scroll made while input is blocked would
  // zoom later.
  _wheelInput = 0;
}

void HomeCameraController::OnLateFrame() {
  // Done in the late frame, when OnFrame has already moved the camera.
  if (std::shared_ptr<battle::ITeamSignalDragTargetingService> drag; IsUpdating() && BattleServices::TryGet(drag))
    drag->OnViewMoved();
}

void HomeCameraController::ProcessControls() {
  // A look that ignores blocking lets OnFrame get here while the predicate is still false, so it
  // is asked again.
  const bool wasAllowed = std::exchange(_lastInputAllowed, _allowPlayerInput.Invoke());
  if (!_lastInputAllowed) return;

  const bool isOverUi = IsPointerOverUi();
  const auto pointer = PointerPosition();
  // The order matters: reading fills the zoom strategy, ProcessZoom uses it up, and both may
  // change _state before the dragger gets its turn.
  ReadZoomInput(isOverUi);
  ProcessZoom(pointer);
  _cameraDragger.Process(isOverUi, pointer, SettingsController::MousePanModifier() * _config.MouseMoveSpeed,
                         PanInput());
  // The first frame after a blocked one forces the pitch, however little the zoom has changed.
  if (!_isDesktop) _cameraRotator.TrySetValue(NormalizedZoom(), !wasAllowed);
  if (_additionalCameraBounds) KeepInsideAdditionalBounds();
}

void HomeCameraController::ReadZoomInput(bool isOverUi) {
  // Both inputs count in wheel steps. The key's is per sixtieth of a second, so at 30 frames a
  // second a factor of 1 makes 2 steps in a frame.
  Zoom().ApplyMouseScroll(-(_wheelInput + _zoomKeyInput * ConfiguredFrames()));
  if (const auto fingers = battle::FieldFingers(); fingers.size() == 2 && !isOverUi) {
    Zoom().ApplyTouch(PinchDelta(*fingers[0], *fingers[1]));
    _state.canProcessClick = false;
  }
  Zoom().UpdateZoom();
}

void HomeCameraController::ProcessZoom(Vector2 pointer) {
  auto& zoom = Zoom();
  const auto [x, y] = _camera->ScreenToViewportPoint(pointer);
  // The viewport runs from 0 to 1. With the pointer outside it, the zoom is marked as processed
  // before it is asked for.
  if (x < 0 || x > 1 || y < 0 || y > 1) zoom.SetZoomProcessed();
  const bool isZooming = zoom.NeedsToProcessZoom();
  _state.isPinching = isZooming && !_isDesktop;
  bool hasChanged = false;
  if (isZooming) {
    hasChanged = zoom.ProcessZoomDistance();
    _state.canProcessClick = false;
  }
  // Two fingers on the field hold the zoom, so the bounce waits until that changes.
  if (battle::FieldFingers().size() != 2 && zoom.NeedsToProcessZoomBounces()) zoom.ProcessZoomBounced();
  if (zoom.IsZoomInertiaNeedToProcess()) {
    hasChanged |= zoom.ProcessZoomInertia();
    zoom.UpdateZoomInertia(GameTime::Delta());
  }
  // Off the desktop, a zoom that took effect ends the glide of an earlier drag.
  if (hasChanged && !_isDesktop) _cameraDragger.StopInertia();
}

// A ray that begins inside the collider hits nothing.
void HomeCameraController::KeepInsideAdditionalBounds() {
  const auto centre = _projector->GetPointAtGround(_camera->ViewportPointToRay({0.5f, 0.5f}));
  // The ray runs from the view's centre to the object's. From outside it hits the near wall, and
  // that point becomes the new centre: with a wall at x 10 and the view at x 14, the camera goes
  // back by 4. Beyond 100 units nothing is hit.
  const Ray toBounds{centre, DirectionOf(_additionalCameraBounds->GetTransform()->Position() - centre)};
  if (const auto hit = Raycasts::Nearest(toBounds, Layers::MaskOf(Layers::kAdditionalCameraBounds), 100))
    LookAt(hit->point, true, false);
}

Vector2 HomeCameraController::PointerPosition() const {
  const auto fingers = battle::FieldFingers();
  if (fingers.empty()) {
    const auto desktop = _desktopInput.lock();
    return desktop ? desktop->MousePosition() : Vector2();
  }
  Vector2 sum;
  for (const auto& finger : fingers) sum = sum + finger->ScreenPosition;
  // The empty list has returned above, so the count is at least 1.
  return sum * (1.0f / static_cast<float>(fingers.size()));
}

Vector3 HomeCameraController::PanInput() const {
  const auto desktop = _desktopInput.lock();
  if (!desktop) return {};
  const auto pan =
      desktop->CameraMoveVector() * (SettingsController::KeyboardPanModifier() * _config.KeyboardMoveSpeed) +
      EdgePanDirection() * (SettingsController::ScreenEdgePanModifier() * _config.EdgeMoveSpeed);
  const auto eye = _camera->GetTransform();
  // Pans along the ground in the directions the camera faces. Keys and edge are added together
  // first, so both can act at once.
  return (Flat(eye->Right()) * pan.x + Flat(eye->Forward()) * pan.y) * ConfiguredFrames();
}

Vector2 HomeCameraController::EdgePanDirection() const {
  // A mouse that has left the window would otherwise count as being at the edge and pan on.
  if (!Mouse::IsPresent() || !Mouse::IsInWindow()) return {};
  return {EdgeDirection(Mouse::Position().x, Screen::Size().x, _config.EdgeTolerance.x),
          EdgeDirection(Mouse::Position().y, Screen::Size().y, _config.EdgeTolerance.y)};
}

// LookAt passes the target's own height, so a raised target is centred itself and not the ground
// below it.
Vector3 HomeCameraController::ViewCentreAt(float height) const {
  return FrustumCornersProjector::GetPointAtHeight(_camera->ViewportPointToRay({0.5f, 0.5f}), height);
}

// Returns a reference to the strategy that _zoomType selects, so zoom state lives in that one
// alone. A value outside the enum throws.
ZoomProcessorStrategy& HomeCameraController::Zoom() {
  switch (_zoomType) {
    case ZoomType::ByMoving: return _zoomProcessorByMoving;
    case ZoomType::ByOrthographicFov: return _zoomProcessorByOrthographicFov;
    case ZoomType::ByPerspectiveFov: return _zoomProcessorByPerspectiveFov;
  }
  throw ArgumentOutOfRangeException("_zoomType");
}

bool HomeCameraController::CheckZoomsByMoving() const {
  if (_zoomType != ZoomType::ByMoving) s_log.Error("You can change only values for \"Zoom By Distance\" strategy");
  return _zoomType == ZoomType::ByMoving;
}

}  // namespace game::camera
