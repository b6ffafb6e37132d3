/*
 * Holds one pooled healing effect and decides whether an entity should show it. The effect may end
 * by itself or be released by its holder, and both ways leave the reference empty.
 */
#include "battle/views/heal_glow.h"

#include "battle/effects/heal_vfx.h"
#include "platform/lockstep/frame.h"
#include "simulation/buffs/buff_list.h"
#include "simulation/combat/damageable.h"

namespace game::views {

Ref<effects::HealVFX> HealGlow::Attach(Ref<Transform> parent) {
  if (const auto pool = GameObjectPool::Instance)
    _healVfx = pool->CreateByType<effects::HealVFX>(PoolGameObjectType::Heal, parent);
  if (!_healVfx) return {};
  _healVfx->GetTransform()->SetLocalPosition({});
  // An effect that ends by itself is only forgotten here, so a later Release doesn't release it
  // again.
  _ending = _healVfx->IsEnding.Subscribe([this] { _healVfx = nullptr; });
  return _healVfx;
}

void HealGlow::Release() {
  // Unsubscribing first keeps the callback from running while the effect is released.
  _ending.End();
  if (const auto effect = std::exchange(_healVfx, nullptr)) effect->Release();
}

bool HealGlow::IsHealing(const lockstep::Frame& frame, lockstep::EntityRef entity) {
  using simulation::EffectType;
  const auto* const damageable = frame.Get<simulation::Damageable>(entity);
  const auto* const buffs = frame.Get<simulation::BuffList>(entity);
  return damageable && buffs && damageable->health < MaxHealth(*damageable) &&
         (buffs->GetEffectValue(frame, EffectType::RelativeHealPerSec) > 0 ||
          buffs->GetEffectValue(frame, EffectType::RelativeRepairPerSec) > 0);
}

}  // namespace game::views
