/*
 * Gives a new damage area its lifetime from the asset, counts it down and destroys the area at
 * zero, and turns contacts into hits. A contact takes no health itself: it creates a hit entity,
 * which CustomHitApplySystem applies later.
 */
#include "simulation/combat/damage_area_systems.h"

#include "platform/lockstep/frame.h"
#include "platform/lockstep/transform.h"
#include "simulation/combat/damageable.h"
#include "simulation/weapons/hits.h"

namespace game::simulation {

void DamageAreaSystemAdd::OnAdded(Frame& frame, EntityRef /*entity*/, DamageArea& area) {
  if (const auto* const data = frame.Find(area.assetRef)) area.lifeTime = data->lifeTime;
}

void DamageAreaSystem::Update(Frame& frame) {
  for (auto [entity, area] : frame.Filter<DamageArea>()) {
    area.lifeTime -= frame.DeltaTime();
    if (area.lifeTime <= 0) frame.Destroy(entity);
  }
}

void DamageAreaSystem::OnTrigger3D(Frame& frame, EntityRef trigger, EntityRef other) {
  const auto* const area = frame.Get<DamageArea>(trigger);
  const auto* const transform = frame.Get<Transform3D>(trigger);
  const auto* const damageable = frame.Get<Damageable>(other);
  const auto* const data = area ? frame.Find(area->assetRef) : nullptr;
  // Only verified frames create hits, and the dead get none. No shooter is set, so ProcessHit
  // skips its team check and the area hurts both sides.
  if (frame.IsPredicted() || !data || !transform || !damageable || !IsAlive(*damageable)) return;
  CreateHitEntity(frame, {.victimRef = other,
                          .initialDamage = data->damage,
                          .damageSourcePosition = transform->position,
                          .damageType = DamageType::Explosion,
                          .hitSide = HitSide::Top});
}

}  // namespace game::simulation
