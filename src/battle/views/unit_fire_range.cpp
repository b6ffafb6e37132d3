/*
 * Draws the circle line that marks a reach on the ground and reads from the simulation how large
 * it has to be. UnitFireRange keeps the wanted radius and type, and spawns one renderer from its
 * template when it is first shown; later it hides and shows its own object and uses that renderer
 * again. The material is chosen on showing, while a changed radius redraws at once if the renderer
 * exists. The two free functions give the main weapon's range and the healing zone of an entity.
 */
#include "battle/views/unit_fire_range.h"

#include <algorithm>
#include <numbers>

#include "battle/views/view_helpers.h"
#include "framework/scene/view_extensions.h"
#include "platform/lockstep/frame.h"
#include "platform/world/line_renderer.h"
#include "simulation/buffs/buff_data.h"
#include "simulation/weapons/damager.h"
#include "simulation/weapons/weapon.h"
#include "simulation/weapons/weapon_data.h"

namespace game::views {

using namespace simulation;

void UnitRadiusDynamicRenderer::Visit(Fields& fields) {
  fields("_points", _points);
  fields("_radius", _radius);
  fields("_lineWidth", _lineWidth);
  fields("_lineRenderer", _lineRenderer);
}

void UnitRadiusDynamicRenderer::SetRadius(float value) { _radius = std::max(0.0f, value); }

// The width goes to the line together with the material, so SetRadius and UpdateRenderer alone
// leave it as it was.
void UnitRadiusDynamicRenderer::SetMaterial(Ref<Material> material) {
  _lineRenderer->SetSharedMaterial(material);
  _lineRenderer->WidthMultiplier = _lineWidth;
}

void UnitRadiusDynamicRenderer::UpdateRenderer() {
  if (_points > 0) GenerateVertices(_points, _radius, _lineRenderer->Positions);
}

// Needs at least 1 point, since back() of an empty vector is undefined; UpdateRenderer keeps 0 and
// less away. With 5 points, indices 0 and 1 are computed, 2 and 3 are their negatives, and 4
// repeats 0.
void UnitRadiusDynamicRenderer::GenerateVertices(int points, float radius, std::vector<Vector3>& vertices) {
  const auto count = static_cast<std::size_t>(points);
  const auto mirroredFrom = count % 2 == 1 ? count / 2 : count;  // an odd ring is two opposite halves
  vertices.assign(count, {});
  for (std::size_t i = 0; i + 1 < count; ++i) {
    const auto angle = 2 * std::numbers::pi_v<float> * static_cast<float>(i) / static_cast<float>(points);
    vertices[i] =
        i < mirroredFrom ? Vector3{std::cos(angle), std::sin(angle), 0} * radius : -vertices[i - mirroredFrom];
  }
  vertices.back() = vertices.front();
}

void UnitFireRange::UnitFireRangeMaterial::Visit(Fields& fields) {
  fields("type", type);
  fields("material", material);
}

void UnitFireRange::Visit(Fields& fields) {
  fields("_radiusRendererProto", _radiusRendererProto);
  fields("_materials", _materials);
}

void UnitFireRange::OnWake() { GetTransform()->SetLocalPosition(kVectorUp * 0.2f); }

void UnitFireRange::OnDestroy() { Despawn(_radiusRenderer); }

// Reads the template's own radius, so what UpdateSettings was given doesn't change the answer.
bool UnitFireRange::HasRadius() const { return _radiusRendererProto && _radiusRendererProto->HasRadius(); }

void UnitFireRange::UpdateSettings(float radius, UnitRangeType rangeType) {
  _rangeType = rangeType;
  // The new radius is stored even without a renderer, and SetActive applies it later.
  if (std::exchange(_radius, radius) == radius || !_radiusRenderer) return;
  _radiusRenderer->SetRadius(radius);
  _radiusRenderer->UpdateRenderer();
}

void UnitFireRange::SetActive(bool value) {
  if (!value) return SetVisible(this, false);
  if (_radiusRenderer && GetGameObject()->IsActive()) return;
  if (!_radiusRenderer) _radiusRenderer = Spawn(_radiusRendererProto, GetTransform());
  if (!_radiusRenderer) return;
  // With two entries for one type the later one wins; with none the renderer keeps the material it
  // has.
  for (const auto& [type, material] : _materials)
    if (type == _rangeType) _radiusRenderer->SetMaterial(material);
  _radiusRenderer->SetRadius(_radius);
  _radiusRenderer->UpdateRenderer();
  SetVisible(this, true);
}

float GetMainFireRange(const Frame& frame, EntityRef entity) {
  const auto* const damager = frame.Get<Damager>(entity);
  const auto* const weapon = damager ? frame.Get<Weapon>(damager->mainWeaponEntity) : nullptr;
  const auto* const data = weapon ? frame.Find(weapon->assetConfId) : nullptr;
  return data ? ToFloat(data->GetFireRange(frame, entity)) : 0;
}

const BuffZoneData* FindHealZone(const Frame& frame, EntityRef entity) {
  const auto* const zone = frame.Get<BuffZone>(entity);
  const auto* const data = zone ? frame.Find(zone->assetConf) : nullptr;
  const auto heals = [](const Effect& effect) {
    return effect.type == EffectType::RelativeHealPerSec || effect.type == EffectType::RelativeRepairPerSec;
  };
  return data && std::ranges::any_of(data->Effects, heals) ? data : nullptr;
}

}  // namespace game::views
