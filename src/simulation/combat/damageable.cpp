// How much health and armour something has, and how it heals.
#include "simulation/combat/damageable.h"

#include "platform/core/errors.h"
#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"
#include "simulation/bot/bot.h"
#include "simulation/bot/bot_helper.h"
#include "simulation/buffs/buff_list.h"
#include "simulation/buildings/building.h"
#include "simulation/combat/damage_systems.h"
#include "simulation/combat/events.h"
#include "simulation/combat/signals.h"
#include "simulation/economy/economy_data.h"
#include "simulation/flow/players.h"
#include "simulation/flow/statistics.h"
#include "simulation/model/runtime_config.h"
#include "simulation/model/runtime_player.h"
#include "simulation/scenario/need_events.h"
#include "simulation/skills/skill_data.h"
#include "simulation/skills/skill_lookup.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/squad_data.h"
#include "simulation/squads/unit.h"
#include "simulation/weapons/custom_hit.h"

namespace game::simulation {
namespace {

FP ArmorOf(const DamageableData& data, HitSide hitSide) {
  // Back and sides share one value. A side that isn't in the enum throws, as otherwise it would
  // pass for some real armour.
  switch (hitSide) {
    case HitSide::Front: return data.armorFront;
    case HitSide::Top: return data.armorTop;
    case HitSide::Back:
    case HitSide::Side: return data.armorBack;
  }
  throw ArgumentOutOfRangeException("hitSide");
}

FP BotModifier(const Frame& frame, EntityRef entity, PlayerRef player) {
  const auto* const bot = frame.Get<Bot>(TryGetBotRef(frame, player));
  // A bot's scale for units is taken as it is, but its scale for buildings counts only above 0; at
  // 0 they keep a factor of 1. Players without a bot, and all other entities, get 1 too.
  if (bot && frame.Has<Unit>(entity)) return bot->healthScale;
  return bot && frame.Has<Building>(entity) && bot->buildingHealthScale > 0 ? bot->buildingHealthScale : 1;
}

FP PassiveSkillModifiers(const Frame& frame, PlayerRef player) {
  FP sum;
  const auto* const data = frame.PlayerData<RuntimePlayer>(player);
  if (!data) return sum;
  for (const auto& skill : data->general.passiveSkills) {
    const auto* const skillData = GetPassiveSkillDataByHashcode(frame, skill.idHashcode);
    if (!skillData || skillData->type == PassiveSkillType::None) continue;
    // A skill's own modifier, unless 0, replaces the value of each such effect. Without it,
    // effects of 0.05 and 0.1 add up to 0.15.
    for (const auto& effect : skillData->effects)
      if (effect.type == EffectType::HpIncrease) sum += skill.modifier != 0 ? skill.modifier : effect.value;
  }
  return sum;
}

FP GetMaxHealthBaseModifier(const Frame& frame, EntityRef entity) {
  const auto* const owner = frame.Get<PlayerComponent>(entity);
  if (!owner || !owner->value) return 1;
  // Skills are added to the bot's factor, and the initial modifier multiplies the sum: (1.2 + 0.1)
  // * 1.5 is 1.95. Buildings get nothing from passive skills.
  auto modifier = BotModifier(frame, entity, owner->value);
  if (!frame.Has<Building>(entity)) modifier += PassiveSkillModifiers(frame, owner->value);
  const auto* const initial = frame.Find(frame.Setup<RuntimeConfig>().initialPlayerStateRef);
  return initial ? modifier * initial->initialHealthModifier : modifier;
}

const RankExperienceData* RankDataOf(const Frame& frame, const RankExperience* experience) {
  return experience ? frame.Find(experience->assetConf) : nullptr;
}

FP CalculateRankExperienceHealthBuff(const Frame& frame, EntityRef entity) {
  const auto* experience = frame.Get<RankExperience>(entity);
  const auto* const unit = frame.Get<Unit>(entity);
  // A unit without rank data of its own takes the rank of its squad.
  if (!RankDataOf(frame, experience) && unit) experience = frame.Get<RankExperience>(unit->squad);
  const auto* const data = RankDataOf(frame, experience);
  return data ? data->TryGetHealthBuff(experience->rank) : 0;
}

// Multiplying first is more exact, where the product fits.
FP KeepShare(FP health, FP oldMaximum, FP maximum) {
  // Two values of at most 46340 have a product of at most 2147395600, just below 2 to the power of
  // 31. Health 50 of 100 becomes 50 * 150 / 100 = 75 when the maximum rises to 150; greater values
  // are divided first and lose some precision.
  constexpr FP kGreatestFactor = 46340;
  return Max(health, maximum) <= kGreatestFactor ? health * maximum / oldMaximum : health / oldMaximum * maximum;
}

void Heal(Frame& frame, EntityRef entity, Damageable& damageable) {
  const auto* const buffs = frame.Get<BuffList>(entity);
  // The lock stops instant and gradual healing alike, and without a buff list there is nothing
  // that could heal.
  if (!buffs || IsEffectApplied(frame, buffs->timedBuffs, EffectType::LockHealAndRepair)) return;
  AddHealth(frame, entity, damageable, buffs->GetEffectValue(frame, EffectType::InstantHeal) * MaxHealth(damageable));
  const bool isHealed = IsAffected(frame, damageable, EffectType::RelativeHealPerSec);
  // The rate is a share of the maximum for each second: 0.05 of 200 is 10 a second, or 0.5 in a
  // tick of 0.05 seconds.
  const auto rate =
      buffs->GetEffectValue(frame, isHealed ? EffectType::RelativeHealPerSec : EffectType::RelativeRepairPerSec);
  AddHealth(frame, entity, damageable, rate * MaxHealth(damageable) * frame.DeltaTime());
}

}  // namespace

ParamModifier DamageableData::GetArmorModifier(const Frame& frame, EntityRef entity) {
  return GetModifiers(frame, entity).armor;
}

FP DamageableData::GetMaxHealth(const Frame& frame, EntityRef entity) const {
  return maxHealth * GetModifiers(frame, entity).health;
}

FP DamageableData::GetArmor(const Frame& frame, EntityRef entity, HitSide hitSide) const {
  // The modifier changes the armour of the side that was hit, and then the effect multiplies it;
  // without such an effect the factor is 1.
  return GetArmorModifier(frame, entity).GetModifiedBase(ArmorOf(*this, hitSide)) *
         GetEffectValue(frame, entity, EffectType::ArmorIncrease, 1);
}

void DamageableSystemAddRemove::OnAdded(Frame& frame, EntityRef /*entity*/, Damageable& damageable) {
  const auto* const data = frame.Find(damageable.assetRef);
  if (!data) return;
  // A first value straight from the asset, without upgrades or the owner's modifiers.
  // PostInitialize puts the full one in its place.
  damageable.maxHealthBase = data->maxHealth;
  damageable.health = MaxHealth(damageable);
}

void DamageableSystem::Update(Frame& frame) {
  // The dead are skipped, as healing would lift their health above 0 and so bring them back to
  // life.
  for (auto [entity, damageable] : frame.Filter<Damageable>())
    if (IsAlive(damageable)) Heal(frame, entity, damageable);
}

const DamageableData* GetDamageableData(const Frame& frame, EntityRef entity) {
  const auto* const damageable = frame.Get<Damageable>(entity);
  return damageable ? frame.Find(damageable->assetRef) : nullptr;
}

void PostInitialize(Frame& frame, EntityRef entity, Damageable& damageable, bool saveHealthRatio) {
  const auto* const data = frame.Find(damageable.assetRef);
  if (!data) return;
  // Must be read before the base and the buff change, as MaxHealth is worked out from both.
  const auto before = MaxHealth(damageable);
  damageable.maxHealthBase = data->GetMaxHealth(frame, entity) * GetMaxHealthBaseModifier(frame, entity);
  damageable.healthBuff = CalculateAllHealthBuffs(frame, entity);
  const auto maximum = MaxHealth(damageable);
  // If the maximum goes from 100 to 150, a health of 40 becomes 60 with the ratio kept, and 150
  // without.
  damageable.health = saveHealthRatio ? KeepShare(damageable.health, before, maximum) : maximum;
}

FP CalculateAllHealthBuffs(const Frame& frame, EntityRef entity) {
  // Both are shares and are added, not multiplied: 0.1 from the rank and 0.2 from effects make the
  // maximum 1.3 times the base.
  return CalculateRankExperienceHealthBuff(frame, entity) + GetEffectValue(frame, entity, EffectType::HpIncrease, 0);
}

FP CalculateSkillHealthBuff(const Frame& frame, EntityRef entity) {
  const auto* const buffs = frame.Get<BuffList>(entity);
  return buffs ? buffs->GetEffectValue(frame, EffectType::HpIncrease, true) : 0;
}

bool IsAffected(const Frame& frame, const Damageable& damageable, EffectType type) {
  const auto* const data = frame.Find(damageable.assetRef);
  // Without data it counts as not human, and so is repaired.
  const bool isHuman = data && data->colliderTag == ColliderTag::Human;
  // Any type other than these two gives true.
  return type != (isHuman ? EffectType::RelativeRepairPerSec : EffectType::RelativeHealPerSec);
}

void AddHealth(Frame& frame, EntityRef entity, Damageable& damageable, FP value) {
  // Heal calls this twice in each update, mostly with 0 where no effect is at work; leaving here
  // spares listeners an event each time.
  if (value == 0) return;
  const auto maximum = MaxHealth(damageable);
  const auto health = Min(maximum, damageable.health + value);
  const auto* const owner = frame.Get<PlayerComponent>(entity);
  // From 10.6 to 11.1 counts one point, from 10.2 to 10.7 none. The old health is needed for this,
  // so the new one is stored only afterwards. At full health nothing is counted.
  if (damageable.health != maximum && owner) {
    // A tick restores less than a point, so those are counted that the health passes.
    ProcessRestoredHealthStatistics(frame, entity, owner->value, health.ToInt() - damageable.health.ToInt());
    SendNeedEvent(frame, NeedType::HealthChanged);
  }
  damageable.health = health;
  if (!frame.IsValid(entity)) return;
  // Listeners are told even if the health was full already, as only a value of 0 is held back
  // above.
  frame.Raise<EventOnHeal>(entity);
  frame.Signal(&ISignalOnHeal::OnHeal, entity);
}

// A new field needs its own line here, or visitors won't see it; the same goes for the asset's
// list below.
void Damageable::Visit(Fields& fields) {
  fields("assetRef", assetRef);
  fields("health", health);
  fields("maxHealthBase", maxHealthBase);
  fields("healthBuff", healthBuff);
  fields("skillHealthBuff", skillHealthBuff);
  fields("lastDamageTime", lastDamageTime);
  fields("hpThresholdWhenBecomeInvulnerable", hpThresholdWhenBecomeInvulnerable);
  fields("canBeDamagedBy", canBeDamagedBy);
}

void DamageableData::Visit(Fields& fields) {
  fields("maxHealth", maxHealth);
  fields("armorFront", armorFront);
  fields("armorBack", armorBack);
  fields("armorTop", armorTop);
  fields("evasion", evasion);
  fields("criticalDamageImmune", criticalDamageImmune);
  fields("colliderTag", colliderTag);
  fields("deathDataRef", deathDataRef);
}

}  // namespace game::simulation
