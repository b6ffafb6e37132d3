/*
 * Keeps the spawned effects of one entity in step with the timed buffs that each frame reports.
 * Process marks the held effects as not carried, lets Show mark or spawn those it finds in the
 * buffs, then removes what stayed unmarked. The config picks the pooled object by effect type and
 * sign.
 */
#include "battle/views/buff_display.h"

#include <algorithm>

#include "battle/views/view_helpers.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "platform/lockstep/frame.h"
#include "simulation/buffs/buff_list.h"
#include "simulation/combat/damageable.h"

namespace game::views {

using namespace simulation;

namespace {

const LoggerOf<BuffDisplayComponent> s_log;

}  // namespace

void EffectsDisplayConfig::EffectDisplaySettings::Visit(Fields& fields) {
  fields("_effectType", effectType);
  fields("_isPositive", isPositive);
  fields("_vfxPoolObject", vfxPoolObject);
}

void EffectsDisplayConfig::Visit(Fields& fields) { fields("_settings", _settings); }

Ref<BlitzkriegVFXPoolObject> EffectsDisplayConfig::TryGetSettings(EffectType effectType, bool isPositive) const {
  // Searching from the back makes a later entry override an earlier one with the same type and
  // sign.
  const auto found = std::find_if(_settings.rbegin(), _settings.rend(), [&](const auto& settings) {
    return settings.effectType == effectType && settings.isPositive == isPositive;
  });
  return found == _settings.rend() ? nullptr : found->vfxPoolObject;
}

void BuffDisplayComponent::Visit(Fields& fields) { fields("_config", _config); }

void BuffDisplayComponent::Init(EntityRef entity) {
  // Without a config the entity stays unset, because Show uses _config without a check.
  if (!_config) return s_log.Warning("No effects display config {0}", Name());
  _entityRef = entity;
}

void BuffDisplayComponent::UnInit() {
  _entityRef = {};
  for (auto& effect : _effects) Despawn(effect.vfx);
  _effects.clear();
}

void BuffDisplayComponent::Process(const Frame& frame, bool isVisible) {
  for (auto& effect : _effects) effect.isCarried = false;
  const auto* const buffs = frame.Get<BuffList>(_entityRef);
  const auto* const damageable = frame.Get<Damageable>(_entityRef);
  // An entity without Damageable counts as alive; a dead one gets no marks, so the sweep below
  // clears its effects.
  if (buffs && (!damageable || IsAlive(*damageable))) {
    for (const auto& buff : frame.Resolve(buffs->timedBuffs)) {
      // A buff counts from its start time on: with timeStart 10 it is skipped at 9 and shown at
      // 10.
      if (buff.IsSkill || frame.GameTime() < buff.timeStart) continue;
      for (const auto& effect : buff.effects) {
        // None ends the list, so whatever follows it in the buff is ignored.
        if (effect.type == EffectType::None) break;
        Show(effect, isVisible);
      }
    }
  }
  for (auto& effect : _effects)
    if (!effect.isCarried) Despawn(effect.vfx);
  std::erase_if(_effects, [](const VfxData& effect) { return !effect.isCarried; });
}

void BuffDisplayComponent::Show(const Effect& effect, bool isVisible) {
  // The search goes by type alone, so two buffs with the same type share one object, and the sign
  // of the first to spawn it decides its look.
  if (const auto shown = std::ranges::find(_effects, effect.type, &VfxData::type); shown != _effects.end()) {
    shown->isCarried = true;
    SetVisible(shown->vfx, isVisible);
  } else if (effect.type != EffectType::InsideCarrier) {  // which is neither good nor bad
    const auto original = _config->TryGetSettings(effect.type, effect.IsEffectPositive());
    if (const auto vfx = Spawn(original, GetTransform(), isVisible)) _effects.push_back({effect.type, vfx, true});
  }
}

}  // namespace game::views
