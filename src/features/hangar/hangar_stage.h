// The stage around the hangar's model: the camera's rig, the turntable and the lights.
#pragma once

#include <vector>

#include "features/hangar/hangar_unit.h"
#include "platform/animation/tween.h"
#include "platform/world/camera.h"

namespace game::hangar {

enum class CameraType : std::uint8_t { None, UnitOld, OfferCommon };

// The rig that carries the hangar's cameras from one framing to the next.
class SingleHangarCameraParent final : public Component {
 public:
  // Gives the seconds that a move takes, with or without the animation; 0 when the rig is there already.
  float SetPosition(const CameraSettings& settings, bool withAnimation);
  void PlaceAt(const CameraSettings& settings);
  // Moves evenly and leaves the field of view alone. A cancelled move stays where it is.
  Task<> MoveTo(CameraSettings settings, float seconds, CancellationToken token);

  void SetFov(float fieldOfView);
  void ActivateVirtualCamera(CameraType type);

  // Cuts to a place on an animated model, and rides with it until the cameras glide back.
  void SetCameraParentAndReset(Ref<Transform> parent, float fieldOfView);
  Task<> ResetParentAndLocalPositionAnimated();
  void ResetParent();  // at once
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnDisable() override { ResetParent(); }

 private:
  struct VirtualCameraContainer {
    CameraType type{};
    Ref<Camera> camera;
    void Visit(Fields& fields);
  };

  bool IsAway() const { return _cameraTransform->Parent() != GetTransform(); }
  void FitToScreen();

  Ref<Transform> _cameraTransform;  // carries the cameras
  std::vector<VirtualCameraContainer> _virtualCameras;
  float _resetTime = 0.8f;  // seconds
  Ease _resetPositionEase = Ease::InOutQuad;
  Ease _resetRotationEase = Ease::InOutQuad;
  float _cameraMoveAndRotationDuration = 0.5f;
  Ease _cameraMoveEase = Ease::OutQuad;
  Ease _cameraRotationEase = Ease::OutQuad;
  float _fieldOfView = 30;  // of the framing, on a screen of 16:9
  float _framedFov = 30;    // on this one
  Tween _glide;
};

// A place on an animated model that a camera can ride on.
class SingleHangarCameraParentBone final : public Component {
 public:
  Ref<Transform> Container() const { return _container ? _container : GetTransform(); }
  float Fov() const { return _fov; }
  int CameraIndex() const { return _cameraIndex; }
  void Visit(Fields& fields) override;

 private:
  Ref<Transform> _container;
  float _fov = 30;
  int _cameraIndex = 0;
};

// A turntable that drags set spinning. It coasts after the pointer has let go, until a new touch stops it.
class HangarRotator final : public Component {
 public:
  void Init(bool canUnitRotate);
  void ResetRotation();       // Drags do nothing until the next Init.
  void SetHeld(bool isHeld);  // whether the pointer is held on a screen's drag area
  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  void OnFrame() override;
  void OnFixedFrame() override;

 private:
  void TakeMouseWay();

  float _rotationSpeed = 2.3f;
  float _rotationSpeedStandalone = -0.018f;
  float _inertia = 1;
  float _angularDamping = 4;
  Ref<Camera> _camera;

  bool _isArmed = false;
  float _rotationCoef = 1;
  bool _isHeld = false;
  bool _isDragged = false;  // It is held, or was since the last frame.
  float _mouseX = 0;
  float _mouseWay = 0;      // since the last frame, while it was held
  float _fingerFrames = 0;  // of a phone since the finger has moved: on fast screens it doesn't in each frame
  float _torque = 0;
  float _angularVelocity = 0;  // radians a second
};

// Chooses the lights for a camera position and a kind of model.
class HangarSlotLightInitializer final : public Component {
 public:
  void Initialize(CameraHorizontalPosition position, const LightSettings& settings);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override { SwitchOff(_lightGroups); }

 private:
  struct LightGroup {
    LightSettings settings;
    Ref<GameObject> lightObject;
    void Visit(Fields& fields);
  };
  struct Entry {
    CameraHorizontalPosition position{};
    std::vector<LightGroup> lightGroups;
    void Visit(Fields& fields);
  };

  static const Entry* Find(const std::vector<Entry>& entries, CameraHorizontalPosition position);
  static void SwitchOff(const std::vector<Entry>& entries);

  Ref<GameObject> _defaultLight;
  std::vector<Entry> _customLightGroups;  // A position that has these uses them for every model.
  std::vector<Entry> _lightGroups;
};

}  // namespace game::hangar
