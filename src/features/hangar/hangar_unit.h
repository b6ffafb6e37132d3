// A model of the hangar, and how it wants to be shown.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "platform/animation/animator.h"
#include "platform/tasks/task.h"

namespace game::views {
class SkinApplierComponent;
}

namespace game::hangar {

enum class CameraHorizontalPosition : std::uint8_t { UnitInfo, Center, Skin, Offer, JokersAnimation, UnitAnimation };

// One framing of a model.
struct CameraSettings {
  CameraHorizontalPosition position{};
  Vector3 LocalPosition;  // of the camera's rig
  Vector3 LocalRotation;
  float FieldOfView = 30;     // on a screen of 16:9
  float DefaultRotation = 0;  // the model's yaw
  bool invertedXScale = false;
  void Visit(Fields& fields);
};

enum class LightType : std::uint8_t { Infantry, Vehicle, Custom };

struct LightSettings {
  LightType Type{};
  std::string CustomName;  // counts only for Custom
  bool Matches(const LightSettings& other) const {
    return Type == other.Type && (Type != LightType::Custom || CustomName == other.CustomName);
  }
  void Visit(Fields& fields);
};

// An asset, which models of one size share.
class HangarCameraSettings {
 public:
  LightSettings Light;
  bool CanRotate = true;

  const CameraSettings& At(CameraHorizontalPosition position) const;  // Raises a KeyNotFoundException.
  void Visit(Fields& fields);

 private:
  std::vector<CameraSettings> _cameraSettings;  // Of two for one position the later counts.
};

enum class ModelState : std::uint8_t { Meta, LobbySit, LobbyStand };

// Shows one of a model's poses. Each may be left out.
class VisualModelStates final : public Component {
 public:
  void SetState(ModelState state);
  void Visit(Fields& fields) override;

 private:
  Ref<GameObject> _metaState;
  Ref<GameObject> _lobbySitState;
  Ref<GameObject> _lobbyStandState;
};

// Bathes the model below it in a colour for a moment, and plays its effect in the same.
class VFXLevelControl final : public Component {
 public:
  void Play(const Color& color);
  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  void OnFrame() override;

 private:
  void SetTint(const Color& color) const;

  Ref<GameObject> _effect;
  Color _color;
  float _strength = 0;
  std::int64_t _playedInFrame = 0;
};

// The look that models and skins have in common.
struct HangarLook {
  Ref<HangarCameraSettings> cameraSettings;
  Ref<VFXLevelControl> vfxControl;
  std::vector<Ref<Animator>> infoUnitAnimators;
  std::vector<Ref<Component>> metaPresentationComponents;  // They are off while the model is shown at once.
  bool useUniqueGround = false;
  Ref<Transform> customVfxSizeTransform;  // Its scale is that of the slot's effects.
  void Visit(Fields& fields);
};

// Stands on a skin's object, and takes the place of the model's own look.
class HangarSkin final : public Component {
 public:
  HangarLook Look;
  void Visit(Fields& fields) override { Look.Visit(fields); }
};

// Stands at the top of every template that the hangar shows.
class HangarUnit final : public Component {
 public:
  std::string cardId;  // the id under which it was loaded

  const HangarLook& Look() const { return _hangarSkin ? _hangarSkin->Look : _look; }
  const HangarCameraSettings& PersonalCameraSettings() const { return *Look().cameraSettings; }
  bool NotRotateable() const { return _notRotateable; }
  void SetState(ModelState state);  // Does nothing for a model without poses.

  void SetShowImmediately(bool value);
  void ResetAnimation() { SetAnimatorTrigger("Reset"); }
  void RunAnimation();
  void PlayLevelUp();
  void PlayTraining();

  Task<> ApplyCurrentSkin();  // the one on the player's card
  Task<> ApplySkin(std::string skinId);
  void RemoveSkin();

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  std::vector<Ref<Animator>> LiveAnimators() const;
  void SetAnimatorTrigger(AnimationId trigger);
  void PlayLevelEffect(const Color& color);
  void SkinAppliedHandler(const std::string& key, Ref<GameObject> skin);

  HangarLook _look;
  bool _notRotateable = false;
  Ref<views::SkinApplierComponent> _skinApplierComponent;
  Ref<HangarSkin> _hangarSkin;
};

}  // namespace game::hangar
