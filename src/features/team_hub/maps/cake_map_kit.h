// A map as a small model with pins on its places, seen by a camera of its own.
//
//   co_await kit->Setup(look, true, false);
//   image->SetTexture(kit->RenderTexture());
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "platform/animation/curve.h"
#include "platform/animation/tween.h"
#include "platform/graphics/texture.h"
#include "platform/scene/component.h"
#include "platform/scene/math.h"
#include "platform/scene/ref.h"
#include "platform/scene/transform.h"
#include "platform/tasks/latest_load.h"
#include "platform/tasks/task.h"
#include "platform/world/camera.h"
#include "platform/world/particle_system.h"
#include "ui/visual/map_looks.h"

namespace game::team_hub {

bool HasStrategyPoints();  // in the battle that begins: a game mode may do without

// The delays, in seconds, before the first group, between groups, and between the pins of a group.
struct PinAnimationSetting {
  float CommonDelay = 0;
  float GroupDelay = 0;
  float ItemDelay = 0;

  void Visit(Fields& fields);
};

enum class CakeMapPinGroupType : std::uint8_t { Default, StrategyPoints };

class CakeMapPinGroup final : public Component {
 public:
  const std::vector<Ref<ParticleSystem>>& Particles() const { return _particles; }
  CakeMapPinGroupType Type() const { return _type; }
  Task<> Animate(float itemDelay);
  void Clear();
  void Visit(Fields& fields) override;

 private:
  std::vector<Ref<ParticleSystem>> _particles;
  CakeMapPinGroupType _type{};
};

// The model of one map. The first team's side lies towards negative z.
class CakeMapVisuals final : public Component {
 public:
  void Setup(bool flipSides);  // Flipped, the second team's side is shown as the player's.
  void AnimatePins(const PinAnimationSetting& timing);
  void ResetPins();
  void Visit(Fields& fields) override;

 private:
  struct PinFlipSetting {
    Ref<CakeMapPinGroup> groupPlayer;
    Ref<CakeMapPinGroup> groupEnemy;

    void Visit(Fields& fields);
  };

  Task<> PlayGroups(PinAnimationSetting timing, bool hasStrategyPoints);

  std::string _headquartersModel = "headquarters";
  Color _colorPlayerBase;
  Color _colorEnemyBase;
  float _yDefault = 90;
  float _yFlip = -90;
  std::vector<Ref<CakeMapPinGroup>> _pinsGroups;
  std::vector<PinFlipSetting> _pinsFlipSettings;
};

class CakeMapKit final : public Component {
 public:
  // Does nothing without a render texture. Call Clear before the next one.
  Task<> Setup(const MapResource& mapSettings, bool createRenderTexture, bool flipSides);
  void Clear();
  bool IsSetup() const { return _isSetup; }
  Ref<CakeMapVisuals> CurrentVisuals() const { return _currentVisuals; }
  Ref<Texture> RenderTexture() const { return _camera->TargetTexture(); }
  void ReleaseRenderTexture();

  void ResetCamera();
  void AnimateCameraGeneric() { AnimateCamera(_cameraPivotGeneric, _cameraAnimDuration); }
  void AnimateCameraClose() { AnimateCamera(_cameraPivotClose, _cameraAnimDuration); }
  void AnimateCamera(Ref<Transform> target, float duration);
  void AnimatePinsGeneric();
  void AnimatePinsTutorial();
  void Visit(Fields& fields) override;

 private:
  Task<> CreateModel(std::string address, bool flipSides);
  void DestroyModel();

  Ref<Transform> _visualsPivot;
  Ref<Camera> _camera;  // Its object is off while it has no texture, or the screen would show what it sees.
  Ref<Transform> _cameraPivotGeneric;
  Ref<Transform> _cameraPivotClose;
  Ease _cameraAnimEase = Ease::InOutQuad;
  float _cameraAnimDuration = 2;
  PinAnimationSetting _pinsAnimSettings_Generic;
  PinAnimationSetting _pinsAnimSettings_Tutorial;
  int _textureWidth = 2048;
  int _textureHeight = 2048;

  Tween _cameraTween;
  Ref<CakeMapVisuals> _currentVisuals;
  LatestLoad _load;
  bool _isSetup = false;
};

}  // namespace game::team_hub
