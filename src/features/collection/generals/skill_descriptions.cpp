/*
 * Turns a skill's simulation data and a level into the strings for its description, and into the
 * text of what a further level adds. ModifierOf gives the factor for the level, and a switch on
 * the skill's type then decides which values it scales. The strings are told apart by position
 * alone, so their order must fit the texts that take them. GrowingValue gives skill rows the bare
 * number instead. A new skill type has to be considered in each of the three switches.
 */
#include "features/collection/generals/skill_descriptions.h"

#include <algorithm>
#include <cmath>

#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/rich_text.h"
#include "meta/server/general_lookups.h"
#include "platform/core/player_numbers.h"
#include "platform/lockstep/math/floating.h"
#include "simulation/combat/void_zone.h"
#include "simulation/economy/player_state.h"
#include "simulation/economy/resource_system.h"
#include "simulation/skills/skill_data.h"
#include "ui/visual/visual_config.h"

namespace game::collection {
namespace {

using simulation::DamagingVoidZoneData;
using simulation::Effect;
using simulation::EffectType;
using simulation::FP;
using simulation::PassiveSkillType;
using simulation::SkillData;
using simulation::SkillPassiveData;
using simulation::SkillType;

const LoggerOf<SkillDescriptions> s_log;

constexpr std::size_t kMostArguments = 7;

// Halves go to the even neighbour in the default rounding mode: 2.5 gives "2" and 3.5 gives "4".
std::string Whole(double value) { return Format("{0}", static_cast<std::int64_t>(std::nearbyint(value))); }
std::string Percent(double value) { return Whole(value * 100) + "%"; }
// With at most two decimals.
std::string Short(double value) { return FormatForPlayer("{0}", std::round(value * 100) / 100); }
std::string Short(FP value) { return Short(ToDouble(value)); }

// The skills of a general whom the player lacks are described as on his first level.
double ModifierOf(const SkillData& data, int level) {
  return GeneralLookups::GetGeneralSkillLevelModifier(data.id.id, std::max(level, 1));
}
double ModifierOf(const SkillPassiveData& data, int level) {
  return GeneralLookups::GetPassiveSkillLevelModifier(data.id.id, std::max(level, 1));
}

// Counts every effect of the type in every buff, unlike PositiveEffects, which looks at the first
// one of a buff. Without a match the sum is 0.
double SumEffects(const SkillData& data, EffectType type) {
  double sum = 0;
  for (const auto& buff : data.buffs)
    for (const auto& effect : buff.effects)
      if (effect.type == type) sum += ToDouble(effect.value);
  return sum;
}

// By how much troops see further. The skill's own value is that of points, which doesn't grow.
double SightGain(const SkillData& data, double modifier) {
  // The sum is a factor, so 1 is taken off to get the gain: 1.2 with a modifier of 1.1 gives 0.32,
  // shown as 32%. This needs a ViewRange effect in the data, as a sum of 0 would give -1.
  return SumEffects(data, EffectType::ViewRange) * modifier - 1;
}

// Both callers check for null, and ZoneDamage counts on it to tell damaging zones from others.
template <class T>
const T* FindAsset(lockstep::AssetRef<simulation::VoidZoneData> zone) {
  return lockstep::AssetAs<T>(GlobalServices::Get<IBattleFacts>()->Assets().Find(zone.id));
}

// Per second.
double ZoneDamage(const SkillData& data) {
  const auto* const zone = FindAsset<DamagingVoidZoneData>(data.voidZoneDataRef);
  // The damage is that of one period: 30 each 0.5 seconds makes 60. The check of the period also
  // keeps the division from one by zero.
  return zone && zone->period.raw > 0 ? ToDouble(zone->damage) / ToDouble(zone->period) : 0;
}

// A buff is represented by its first effect; if that isn't above zero, the whole buff is passed
// over. The pointers lead into the skill's data and are valid no longer than it is.
std::vector<const Effect*> PositiveEffects(const SkillData& data) {
  std::vector<const Effect*> effects;
  for (const auto& buff : data.buffs)
    if (!buff.effects.empty() && buff.effects.front().value.raw > 0) effects.push_back(&buff.effects.front());
  return effects;
}

// Some effects are factors, of which players see what they add.
std::string EffectPercent(const Effect& effect, std::initializer_list<EffectType> factors) {
  // Rounds halves up, so Whole has nothing left to round. A factor of 1.25 gives "25" and one of
  // 0.8 gives "-20", while a plain share of 0.15 gives "15". The percent sign isn't part of the
  // result.
  const auto percent = std::floor(ToDouble(effect.value) * 100 + 0.5);
  return Whole(std::ranges::find(factors, effect.type) != factors.end() ? percent - 100 : percent);
}

// The limit covers the whole list, duration and radius included. A longer list is dropped entirely
// rather than cut.
std::vector<std::string> Checked(std::vector<std::string> arguments) {
  if (arguments.size() <= kMostArguments) return arguments;
  s_log.Error("Unsupported count of buffs for description.");
  return {};
}

std::vector<std::string> DescribeZone(const SkillData& data, double modifier) {
  const auto duration = Short(ToDouble(data.duration) * (data.durationModifableByLevel ? modifier : 1));
  const auto* const zone = FindAsset<simulation::VoidZoneData>(data.voidZoneDataRef);
  const auto radius = zone ? Short(zone->radius) : "0";
  const auto effects = PositiveEffects(data);
  if (effects.empty())
    return {Short(ZoneDamage(data) * (data.voidZoneDamageModifableByLevel ? modifier : 1)), duration, radius};
  std::vector arguments{duration, radius};
  for (const auto* const effect : effects)
    arguments.push_back(EffectPercent(*effect, {EffectType::PenetrationIncrease, EffectType::MaxSpeed}));
  return Checked(std::move(arguments));
}

// Here the effects come first, then the duration, and last the radius if there is one. MaxSpeed of
// 1.25, FireRate of 0.1, a fixed duration of 8 and a radius of 12 give "25", "10", "8", "12".
std::vector<std::string> DescribeBuffs(const SkillData& data, double modifier) {
  std::vector<std::string> arguments;
  for (const auto* const effect : PositiveEffects(data))
    arguments.push_back(EffectPercent(*effect, {EffectType::MaxSpeed, EffectType::IncomingDamage, EffectType::Spread,
                                                EffectType::ArmorIncrease, EffectType::PenetrationIncrease}));
  if (arguments.empty()) {
    s_log.Error("Unsupported count of buffs for description.");
    return {};
  }
  arguments.push_back(Short(ToDouble(data.duration) * (data.durationModifableByLevel ? modifier : 1)));
  // A radius below 1 is left out instead of shown as 0, so the list gets shorter by one.
  if (data.Zone.Circle.radius.ToInt() > 0) arguments.push_back(Format("{0}", data.Zone.Circle.radius.ToInt()));
  return Checked(std::move(arguments));
}

// Index into a skill's values by tier: tier 3 gives 2. With no running battle or no state for the
// player it is 0, the entry of the first tier.
std::size_t LocalTier() {
  const auto battle = GlobalServices::Get<IBattleFacts>()->RunningBattle();
  const auto* const player = battle ? simulation::TryGetPlayerState(battle->frame, battle->player) : nullptr;
  return player && player->tier > 1 ? static_cast<std::size_t>(player->tier - 1) : 0;
}

bool IsBattleRun() { return GlobalServices::Get<IBattleFacts>()->IsBattleRun(); }

}  // namespace

// Callers subtract the results for two levels, so these must stay unrounded and in one unit. The
// types multiplied by 100 here are those to which UnitOf in the skill row adds a percent sign;
// change both together.
double GrowingValue(const SkillData& data, int level) {
  const auto modifier = ModifierOf(data, level);
  switch (data.type) {
    case SkillType::IncreaseVisibility: return SightGain(data, modifier) * 100;
    case SkillType::SpawnSquads: return level;
    case SkillType::IncreaseSpeedAndPower: return ToDouble(data.multiplier) * modifier * 100;
    case SkillType::CapturePointShelling:
    case SkillType::MissileStrike:
    case SkillType::CapturePointMining:
    case SkillType::DirectStrike: return ToDouble(data.projectileInfo.damage) * modifier;
    // Takes the first tier's value, whatever the player's tier in a battle.
    case SkillType::FixedInstantTierBasedSupplies: return data.values.empty() ? 0 : modifier * data.values[0];
    case SkillType::ImmortalityGlobal: return ToDouble(data.duration) * modifier;
    default: return 0;
  }
}

std::vector<std::string> SkillDescriptions::GetSkillDescriptionParams(const SkillData& data, int level) {
  const auto modifier = ModifierOf(data, level);
  // Worked out ahead for the types that deal damage: 200 with a modifier of 1.15 gives "230".
  const auto damage = Whole(ToDouble(data.projectileInfo.damage) * modifier);
  const auto whole = [](FP value) { return Format("{0}", value.ToInt()); };
  const auto radius = whole(data.Zone.Circle.radius);
  switch (data.type) {
    case SkillType::IncreaseVisibility: return {Percent(SightGain(data, modifier)), Short(data.duration)};
    case SkillType::SpawnSquads: return {};
    case SkillType::IncreaseSpeedAndPower:
      return {Percent(ToDouble(data.multiplier) * modifier), Short(data.duration), Percent(ToDouble(data.value))};
    case SkillType::CapturePointShelling: return {damage, Short(data.duration), radius, whole(data.period)};
    case SkillType::MissileStrike: return {damage, radius, Short(data.duration), Short(data.period)};
    case SkillType::FixedInstantTierBasedSupplies: {
      const auto tier = LocalTier();
      // A tier beyond the list gives an empty string, which keeps the duration in second place.
      return {tier < data.values.size() ? Whole(modifier * data.values[tier]) : "", Short(data.duration)};
    }
    case SkillType::CapturePointMining:
      // The value is the first part of the duration, and the third string is what remains: 20
      // seconds with a value of 5 give "5" and "15".
      return {damage, whole(data.value), whole(data.duration - data.value), whole(data.period)};
    case SkillType::ImmortalityGlobal: {
      // FireRate is a share and is shown as it is: 0.2 gives 20. If it comes to 0, MaxSpeed is
      // used instead, which is a factor: 1.3 gives 130 - 100 = 30.
      const auto fireRate = std::nearbyint(SumEffects(data, EffectType::FireRate) * 100);
      return {Short(ToDouble(data.duration) * modifier),
              Whole(fireRate != 0 ? fireRate : std::nearbyint(SumEffects(data, EffectType::MaxSpeed) * 100) - 100)};
    }
    case SkillType::SpawnVoidZone: return DescribeZone(data, modifier);
    case SkillType::DirectStrike: return {damage, whole(data.value), radius};
    case SkillType::DivineWind: return {Short(data.duration), damage};
    case SkillType::InstantResources:
    case SkillType::ImmortalityZoned:
    case SkillType::CarrierAbility:
    case SkillType::BuffsApply: return DescribeBuffs(data, modifier);
    default: s_log.Error("Unknown Skill Type: {0}", data.type); return {};
  }
}

std::vector<std::string> SkillDescriptions::GetSkillDescriptionParams(const SkillPassiveData& data, int level) {
  // Uses Short rather than Percent to keep decimals: a modifier of 0.075 gives "7.5%".
  std::vector arguments{Short(ModifierOf(data, level) * 100) + "%"};
  if (data.type == PassiveSkillType::GeneralIncreaseByTeampointsHeld)
    arguments.push_back(Format("{0}", data.TeamPointsCap));
  return arguments;
}

std::string SkillDescriptions::GetNextLevelBonusArgs(const SkillData& data, int level) {
  // The last level has no next one, so the lookup of level + 1 below stays within the skill's
  // levels.
  if (IsBattleRun() || level >= GeneralLookups::GetGeneralSkillLevelsCount(data.id.id)) return "";
  const auto now = ModifierOf(data, level);
  const auto next = ModifierOf(data, level + 1);
  switch (data.type) {
    case SkillType::IncreaseVisibility: return "+" + Percent(SightGain(data, next) - SightGain(data, now));
    case SkillType::SpawnSquads: return "+1";
    case SkillType::IncreaseSpeedAndPower: return "+" + Percent(ToDouble(data.multiplier) * (next - now));
    case SkillType::CapturePointShelling:
    case SkillType::MissileStrike:
    case SkillType::CapturePointMining:
    case SkillType::DirectStrike:
    case SkillType::DivineWind: return "+" + Whole(ToDouble(data.projectileInfo.damage) * (next - now));
    case SkillType::FixedInstantTierBasedSupplies:
      if (data.values.empty()) return "";
      // Both amounts are rounded before the subtraction, so the bonus matches the difference
      // between the shown numbers. A value of 25 with modifiers 1.1 and 1.25 goes from 28 to 31,
      // giving "+3", where the bare gain of 3.75 would give "+4".
      return "+" + Whole(std::nearbyint(next * data.values[0]) - std::nearbyint(now * data.values[0]));
    case SkillType::ImmortalityGlobal:
    case SkillType::SpawnVoidZone:
    case SkillType::InstantResources:
    case SkillType::ImmortalityZoned:
    case SkillType::CarrierAbility:
    case SkillType::BuffsApply:
      // One gain is told, that of the damage if it may grow, else that of the duration. From 1.2
      // to 1.3, a zone of 60 per second gives "+6" and a duration of 10 gives "+1".
      return "+" +
             Short((next - now) * (data.voidZoneDamageModifableByLevel ? ZoneDamage(data) : ToDouble(data.duration)));
    default: s_log.Error("Unknown Skill Type: {0}", data.type); return "";
  }
}

// The levels needn't be neighbours: the bonus spans all growth from generalLevel to nextLevel, and
// the last level itself still counts as valid. From 0.05 to 0.075 it shows +2.5, coloured up to
// the percent sign, which stays outside the tags.
std::string SkillDescriptions::GetNextLevelBonusArgs(const SkillPassiveData& data, int generalLevel, int nextLevel) {
  if (IsBattleRun() || GeneralLookups::GetGeneralPassiveSkillLevelsCount(data.id.id) < nextLevel) return "";
  return Format(" <color=#{0}>+{1}</color>%", ToHex(VisualConfigProvider::SkillResourcesConfig().tooltipUpgradeColor),
                Short((ModifierOf(data, nextLevel) - ModifierOf(data, generalLevel)) * 100));
}

}  // namespace game::collection
