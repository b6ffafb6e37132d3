/*
 * Moves the hangar's camera rig, spins the turntable and picks the lights. SetPosition and MoveTo
 * move the rig itself, while _cameraTransform can be hung on a bone of the model and brought back,
 * at once or in a glide. For the turntable, OnFrame turns the pointer's way into torque, and
 * OnFixedFrame uses that up as speed and angle; drags count after Init has armed it. The lights
 * are chosen by position, then by the model's settings.
 */
#include "features/hangar/hangar_stage.h"

#include <algorithm>
#include <ranges>

#include "framework/scene/view_extensions.h"
#include "platform/input/mouse.h"
#include "platform/input/touches.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/screen.h"

namespace game::hangar {
namespace {

constexpr float kFramedAspect = 1.7777f;
constexpr float kNearEnough = 0.01f;

constexpr float kDefaultFov = 40;  // A narrower view turns the model faster.
constexpr float kMouseAxisPerPixel = 0.1f;
constexpr float kMouseDrag = 40;
constexpr float kFastestSpin = 7;            // radians a second
constexpr float kPhoneFramesPerSecond = 30;  // A finger counts by the square of its way in one of these.

}  // namespace

void SingleHangarCameraParent::VirtualCameraContainer::Visit(Fields& fields) {
  fields("Type", type);
  fields("Camera", camera);
}

void SingleHangarCameraParentBone::Visit(Fields& fields) {
  fields("_container", _container, "");
  fields("_fov", _fov);
  fields("_cameraIndex", _cameraIndex);
}

void SingleHangarCameraParent::Visit(Fields& fields) {
  fields("_cameraTransform", _cameraTransform);
  fields("_resetTime", _resetTime);
  fields("_resetPositionEase", _resetPositionEase);
  fields("_resetRotationEase", _resetRotationEase);
  fields("_virtualCameras", _virtualCameras);
  fields("_cameraMoveAndRotationDuration", _cameraMoveAndRotationDuration);
  fields("_cameraMoveEase", _cameraMoveEase);
  fields("_cameraRotationEase", _cameraRotationEase);
}

void SingleHangarCameraParent::OnWake() { Screen::Changed().Subscribe(this, &SingleHangarCameraParent::FitToScreen); }

void SingleHangarCameraParent::FitToScreen() {
  // A wider screen gets a smaller angle: 30 degrees framed for 16:9 become 30 * 1.7777 / 1.3333 =
  // 40 on a 4:3 screen. While the cameras ride on a bone the result is merely stored, and
  // ResetParent applies it.
  _framedFov = _fieldOfView * kFramedAspect / (Screen::Size().x / Screen::Size().y);
  if (!IsAway()) SetFov(_framedFov);
}

float SingleHangarCameraParent::SetPosition(const CameraSettings& settings, bool withAnimation) {
  _fieldOfView = settings.FieldOfView;
  // The field of view changes even if the rig is in place already, since two framings may differ
  // in nothing else.
  FitToScreen();
  const auto rig = GetTransform();
  if (Distance(rig->LocalPosition(), settings.LocalPosition) <= kNearEnough) return 0;
  if (!withAnimation) {
    PlaceAt(settings);
    return _cameraMoveAndRotationDuration;
  }
  TweenTo([rig] { return rig->LocalPosition(); }, [rig](const Vector3& place) { rig->SetLocalPosition(place); },
          settings.LocalPosition, _cameraMoveAndRotationDuration)
      .SetEase(_cameraMoveEase)
      .BindTo(rig);
  // Both ends are fixed when the move starts, and part runs from 0 to 1. Tweening the angles
  // instead would take the long way from 350 to 10 degrees.
  const auto turn = [rig, from = rig->LocalRotation(), to = Quaternion::FromAngles(settings.LocalRotation)](
                        float part) { rig->SetLocalRotation(Slerp(from, to, part)); };
  TweenTo([] { return 0.0f; }, turn, 1.0f, _cameraMoveAndRotationDuration).SetEase(_cameraRotationEase).BindTo(rig);
  return _cameraMoveAndRotationDuration;
}

void SingleHangarCameraParent::PlaceAt(const CameraSettings& settings) {
  GetTransform()->SetLocalPosition(settings.LocalPosition);
  GetTransform()->SetLocalAngles(settings.LocalRotation);
}

Task<> SingleHangarCameraParent::MoveTo(CameraSettings settings, float seconds, CancellationToken token) {
  const auto rig = GetTransform();
  const auto startPosition = rig->LocalPosition();
  const auto startRotation = rig->LocalRotation();
  for (float passed = 0; passed < seconds;) {
    co_await NextFrame(token);
    if (!rig) co_return;
    passed += GameTime::Delta();
    const auto part = Clamp01(passed / seconds);
    rig->SetLocalPosition(startPosition + (settings.LocalPosition - startPosition) * part);
    rig->SetLocalRotation(Lerp(startRotation, Quaternion::FromAngles(settings.LocalRotation), part));
  }
  // With seconds of 0 the loop doesn't run, so the token has to be checked here before the rig
  // jumps to its goal.
  token.ThrowIfCancelled();
  PlaceAt(settings);
}

void SingleHangarCameraParent::SetFov(float fieldOfView) {
  for (const auto& container : _virtualCameras) container.camera->FieldOfView = fieldOfView;
}

void SingleHangarCameraParent::ActivateVirtualCamera(CameraType type) {
  for (const auto& container : _virtualCameras) SetVisible(container.camera, container.type == type);
}

void SingleHangarCameraParent::SetCameraParentAndReset(Ref<Transform> parent, float fieldOfView) {
  // A running glide would go on writing place and field of view under the new parent.
  _glide.Kill();
  _cameraTransform->SetParent(parent, Placement::Local);
  _cameraTransform->SetLocalPosition({});
  _cameraTransform->SetLocalAngles({});
  SetFov(fieldOfView);
}

void SingleHangarCameraParent::ResetParent() {
  _glide.Kill();
  if (!_cameraTransform) return;
  SetCameraParentAndReset(GetTransform(), _framedFov);
}

Task<> SingleHangarCameraParent::ResetParentAndLocalPositionAnimated() {
  if (!IsAway()) co_return;
  _cameraTransform->SetParent(GetTransform());
  const auto camera = _cameraTransform;
  const auto turn = [camera, from = camera->LocalRotation()](float part) {
    camera->SetLocalRotation(Slerp(from, Quaternion(), part));
  };
  const auto seenFov = _virtualCameras.empty() ? _framedFov : _virtualCameras.front().camera->FieldOfView;
  const auto widen = [this, seenFov](float part) { SetFov(std::lerp(seenFov, _fieldOfView, part)); };
  const auto whole = [] { return 0.0f; };
  _glide = Sequence()
               .Join(TweenTo([camera] { return camera->LocalPosition(); },
                             [camera](const Vector3& place) { camera->SetLocalPosition(place); }, Vector3(), _resetTime)
                         .SetEase(_resetPositionEase))
               .Join(TweenTo(whole, turn, 1, _resetTime).SetEase(_resetRotationEase))
               .Join(TweenTo(whole, widen, 1, _resetTime).SetEase(_resetPositionEase))
               .BindTo(Ref(this));
  // Waits on a copy, as _glide may be replaced by a later one. A killed glide is no longer active,
  // so cutting to a bone ends this wait too.
  co_await WaitUntil([glide = _glide] { return !glide.IsActive(); });
}

void HangarRotator::Visit(Fields& fields) {
  fields("_rotationSpeed", _rotationSpeed);
  fields("_rotationSpeedStandalone", _rotationSpeedStandalone);
  fields("_inertia", _inertia);
  fields("_angularDamping", _angularDamping);
  fields("_camera", _camera);
}

void HangarRotator::Init(bool canUnitRotate) {
  _isArmed = canUnitRotate;
  _angularVelocity = 0;
  // Read once, so the camera needs its field of view before Init: 20 degrees give 40 / 20 = 2,
  // twice the turn. A field of 0 can't be divided by and gives 1.
  _rotationCoef = _camera->FieldOfView > 0 ? kDefaultFov / _camera->FieldOfView : 1;
}

void HangarRotator::ResetRotation() {
  GetTransform()->SetLocalAngles({});
  _isArmed = false;
}

// What the pointer did while it was off turns nothing afterwards.
void HangarRotator::OnEnable() {
  TakeMouseWay();
  // TakeMouseWay was needed to bring _mouseX up to date; the way itself is dropped. A hold that
  // began and ended meanwhile is forgotten, one that lasts goes on.
  _mouseWay = 0;
  _isDragged = _isHeld;
}

void HangarRotator::SetHeld(bool isHeld) {
  // Must come before _isHeld changes: the way before a press isn't counted, the way up to a
  // release is.
  TakeMouseWay();
  _isHeld = isHeld;
  // A press and release between two frames still count as a drag in the next one.
  _isDragged |= isHeld;
}

void HangarRotator::TakeMouseWay() {
  const auto way = Mouse::Position().x - std::exchange(_mouseX, Mouse::Position().x);
  if (_isHeld) _mouseWay += way;
}

void HangarRotator::OnFrame() {
  const auto& fingers = Touches::Fingers();
  const auto* const finger = fingers.size() == 1 ? fingers.front().get() : nullptr;
  const bool isNewFinger = finger && finger->Down;  // It moves in the next frame, even if it has left already.
  if (isNewFinger) _angularVelocity = 0;
  TakeMouseWay();
  const auto mouseWay = std::exchange(_mouseWay, 0.0f);
  // The new value is worked out from the old _isDragged. A finger that went down and up before
  // this frame thus keeps the drag for one more, in which its way arrives.
  const bool isDragged = std::exchange(_isDragged, _isHeld || (isNewFinger && _isDragged));
  const auto frames = GameTime::Delta() * kPhoneFramesPerSecond;
  if (!_isArmed || !isDragged || frames <= 0) return;
  // Time since the finger last moved, in units of 1/30 second, with an earlier rest counted as one
  // unit at most. At 240 frames a second, a finger that moves in every second frame gets 0.125 +
  // 0.125 = 0.25.
  _fingerFrames = std::min(_fingerFrames, 1.0f) + frames;
  const auto way = finger ? finger->ScreenDelta : Vector2();
  // The square of the way over the time adds up alike at different frame rates: 10 pixels in one
  // frame at 30 give 100 / 1, and 5 pixels in each of two frames at 60 give 25 / 0.5 twice, also
  // 100. Length times way.x keeps the sign. The mouse counts linearly.
  const auto drag = finger ? Length(way) * way.x / _fingerFrames : mouseWay * kMouseAxisPerPixel * kMouseDrag;
  if (way != Vector2()) _fingerFrames = 0;
  _torque += _rotationCoef * drag * (Touches::IsMouseAFinger() ? _rotationSpeed : _rotationSpeedStandalone);
}

void HangarRotator::OnFixedFrame() {
  constexpr auto kStep = std::chrono::duration<float>(GameTime::kFixedStep).count();
  // The torque is taken out, so a drag isn't applied again when several steps run between two
  // frames.
  _angularVelocity += std::exchange(_torque, 0.0f) / _inertia * kStep;
  // Dividing slows the spin without reversing it, whatever the step. The coast comes to speed /
  // damping: 2 radians a second at a damping of 4 run on for 0.5 radians, about 29 degrees.
  _angularVelocity = std::clamp(_angularVelocity / (1 + _angularDamping * kStep), -kFastestSpin, kFastestSpin);
  const auto table = GetTransform();
  table->SetLocalAngles({0, table->LocalAngles().y + _angularVelocity * kStep / kRadiansPerDegree, 0});
}

void HangarSlotLightInitializer::LightGroup::Visit(Fields& fields) {
  settings.Visit(fields);
  fields("LightObject", lightObject);
}

void HangarSlotLightInitializer::Entry::Visit(Fields& fields) {
  fields("_position", position);
  fields("_lightGroups", lightGroups);
}

void HangarSlotLightInitializer::Visit(Fields& fields) {
  fields("_defaultLight", _defaultLight);
  fields("_customLightGroups", _customLightGroups);
  fields("_lightGroups", _lightGroups);
}

const HangarSlotLightInitializer::Entry* HangarSlotLightInitializer::Find(const std::vector<Entry>& entries,
                                                                          CameraHorizontalPosition position) {
  // Searches from the back, so the last of several entries for a position counts.
  for (const auto& entry : entries | std::views::reverse)
    if (entry.position == position) return &entry;
  return nullptr;
}

void HangarSlotLightInitializer::SwitchOff(const std::vector<Entry>& entries) {
  for (const auto& entry : entries)
    for (const auto& group : entry.lightGroups) SetVisible(group.lightObject, false);
}

void HangarSlotLightInitializer::Initialize(CameraHorizontalPosition position, const LightSettings& settings) {
  SwitchOff(_customLightGroups);
  SwitchOff(_lightGroups);
  const auto* const custom = Find(_customLightGroups, position);
  bool isLit = false;
  if (const auto* const entry = custom ? custom : Find(_lightGroups, position)) {
    for (const auto& group : entry->lightGroups) {
      // A custom entry lights its groups whatever the settings; otherwise a group must match them.
      if (!custom && !group.settings.Matches(settings)) continue;
      SetVisible(group.lightObject, true);
      isLit = true;
    }
  }
  // The default light goes off for a custom entry and on when no group was lit.
  if (custom || !isLit) SetVisible(_defaultLight, !custom);  // A group that matches leaves it as it was.
}

}  // namespace game::hangar
