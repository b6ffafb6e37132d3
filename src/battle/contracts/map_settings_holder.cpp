/*
 * Measures the ground once on waking, then offers the map's bounds and ground height as a battle
 * service until destroyed.
 */
#include "battle/contracts/map_settings_holder.h"

#include "platform/graphics/sprite.h"
#include "platform/scene/transform.h"
#include "platform/world/collider.h"

namespace game::battle {

Bounds MapSettingsHolder::GetBounds() const {
  const auto center = _rect.Center();
  // The second value holds half sizes: with the object at height 0, ground at 2 and _maxHeight 10
  // give heights from -8 to 12.
  return {GetTransform()->Position() + Vector3{center.x, _groundLevelHeight, center.y},
          {_rect.width / 2, _maxHeight, _rect.height / 2}};
}

void MapSettingsHolder::OnWake() {
  constexpr float kRayHeight = 100;
  const Ray down{GetBounds().Min() + kVectorUp * kRayHeight, -kVectorUp};
  // Without a hit the height from the scene's data stays. Measuring comes before Register, so
  // users of the service see its result.
  if (const auto hit = Raycasts::Nearest(down, Layers::MaskOf(Layers::kTerrain))) _groundLevelHeight = hit->point.y;
  BattleServices::Register<IMapSettingsHolder>(SharedOf(this));
}

void MapSettingsHolder::OnDestroy() { BattleServices::Unregister<IMapSettingsHolder>(); }

void MapSettingsHolder::Visit(Fields& fields) {
  fields("_rect", _rect);
  fields("_groundLevelHeight", _groundLevelHeight);
  fields("_maxHeight", _maxHeight);
  fields("_minimapBackground", _minimapBackground);
}

}  // namespace game::battle
