// The settings of a map for the camera and the minimap.
#pragma once

#include "framework/locators/battle_services.h"
#include "platform/scene/component.h"
#include "platform/scene/math.h"

namespace game {
class Sprite;
}

namespace game::battle {

class IMapSettingsHolder : public Implements<IBattleService> {
 public:
  virtual Ref<Sprite> MinimapBackground() const = 0;
  virtual Bounds GetBounds() const = 0;  // the playable area, around the ground
  virtual float GetGroundHeight() const = 0;
};

// Stands in each map's scene, after its ground.
class MapSettingsHolder final : public Component, public Implements<IMapSettingsHolder> {
 public:
  Ref<Sprite> MinimapBackground() const override { return _minimapBackground; }
  Bounds GetBounds() const override;
  float GetGroundHeight() const override { return _groundLevelHeight; }

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnDestroy() override;

 private:
  Rect _rect;                    // on the ground, from this object's position; its y is the world's z
  float _groundLevelHeight = 0;  // the measured height replaces it, where there is ground to measure
  float _maxHeight = 0;          // above and below the ground
  Ref<Sprite> _minimapBackground;
};

}  // namespace game::battle
