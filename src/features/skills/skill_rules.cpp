/*
 * Answers questions about skills from the configuration alone: what an upgrade costs, how strong
 * an effect is, and whether it helps or harms. It keeps no state. FindModifier picks the number
 * for a rarity and level, and KindOf judges it; BenefitsOf and the choice of the trigger icon
 * build on these two. Numbers stay in thousandths throughout, so the limits in KindOf are whole
 * numbers.
 */
#include "features/skills/skill_rules.h"

#include <algorithm>

#include "framework/logging/log_manager.h"
#include "meta/rules/reached_steps.h"
#include "ui/visual/visual_config.h"

namespace game::skills {
namespace {

using enum EffectType;
using simulation::CardSkillTriggerType;

const LoggerOf<class UnitSkillUtils> s_log;

// How the modifier of a relative effect is read: as a factor, of which more or less is better, or as what is added.
enum class Reading : std::uint8_t { HighFactor, LowFactor, Share };
// A relative effect needs a row here. Without one, KindOf logs an error and calls it neither
// benefit nor drawback.
constexpr std::pair<EffectType, Reading> kRelativeEffects[] = {
    {MaxSpeed, Reading::HighFactor},
    {RotationMaxSpeed, Reading::HighFactor},
    {ViewRange, Reading::HighFactor},
    {FireRange, Reading::HighFactor},
    {AOERadiusIncrease, Reading::HighFactor},
    {ArmorIncrease, Reading::HighFactor},
    {PenetrationIncrease, Reading::HighFactor},
    {RelativeHealPerSec, Reading::Share},
    {RelativeRepairPerSec, Reading::Share},
    {HpIncrease, Reading::Share},
    {DamageIncrease, Reading::Share},
    {Spread, Reading::LowFactor},
    {ReducedRecruitCooldown, Reading::LowFactor},
    {FireRate, Reading::LowFactor},
    {FireReloadTime, Reading::LowFactor},
};

// A name that can't be parsed becomes None, which callers have to expect.
EffectType TypeOf(const EffectConfig& effect) {
  const auto type = ParseEnum<EffectType>(effect.statType);
  if (!type) s_log.Error("Unable to parse state type [{0}] for bonus into EffectType enum", effect.statType);
  return type.value_or(None);
}

// Takes the first drawback in the order of the bonus's effects and ignores further ones. None
// means that there is no drawback, or that its type is unknown.
EffectType FirstDrawback(const Config& config, const SkillConfig& skill, Rarity rarity, int level) {
  const auto& bonus = config.skillCollection.OrEmpty().bonuses.Get(skill.bonusId);
  if (!bonus) s_log.Error("Unable to find bonus with id [{0}] at skill bonuses config", skill.bonusId);
  for (const auto& [name, effect] : bonus.OrEmpty().effectsByStatType) {
    const auto* const modifier = FindModifier(*effect, rarity, level);
    if (modifier && KindOf(*effect, *modifier) == EffectKind::Drawback) return TypeOf(*effect);
  }
  return None;
}

}  // namespace

// Each price is compared with all the points on its own. With 100 points and costs of 80 and 60,
// both upgrades are flagged although the points pay for just one of them. With costs of 80 and
// 150, only the level is.
UpgradeParameters GetUpgradeParameters(std::int64_t skillPoints, const Config& config, int level, Rarity rarity) {
  using enum UnitSkillViewUpgradeAvailability;
  const auto& settings = config.skillCollection.OrEmpty().settings.OrEmpty().byRarity.Get(rarity);
  // A rarity without settings gives zero costs and no flags, not even those for a reached maximum.
  if (!settings) return {};
  UpgradeParameters parameters{.rarityCost = settings->rarityUpCost};
  if (level >= settings->maxLevel) {
    parameters.availability = MaxLevel;
  } else if (const auto* const cost = settings->upCostByCurrentLevel.Find(level)) {
    parameters.levelCost = *cost;
    if (*cost <= skillPoints) parameters.availability = Level;
  }
  // Joined to the flags so far, because level and rarity are judged independently: a skill can be
  // at its highest level and still afford the next rarity.
  if (rarity >= MaxSkillRarity)
    parameters.availability = parameters.availability | MaxRarity;
  else if (settings->rarityUpCost <= skillPoints)
    parameters.availability = parameters.availability | UnitSkillViewUpgradeAvailability::Rarity;
  return parameters;
}

int MaxLevelOf(const Config& config, Rarity rarity) {
  return config.skillCollection.OrEmpty().settings.OrEmpty().byRarity.Get(rarity).OrEmpty().maxLevel;
}

SkillContent FindSkill(const Config& config, std::string_view skillId) {
  const auto& collection = config.skillCollection.OrEmpty();
  const auto skill = collection.skills.Get(skillId).Hold();
  if (!skill) {
    s_log.Error("Skill config not found: [{0}]", skillId);
    return {};
  }
  const auto bonus = collection.bonuses.Get(skill->bonusId).Hold();
  // The skill is returned even without its bonus, but the content then converts to false.
  if (!bonus) s_log.Error("Bonus config not found: id [{0}], skill id [{1}]", skill->bonusId, skillId);
  return {skill, bonus};
}

// For a factor where more is better, 1150 is a benefit and 900 a drawback; where less is better,
// it is the other way round. A factor of exactly 1000 changes nothing, yet it counts as a benefit
// in the first case and as a drawback in the second. A share is a benefit from 1 on.
EffectKind KindOf(const EffectConfig& effect, int thousandths) {
  const auto kind = [](bool isBenefit) { return isBenefit ? EffectKind::Benefit : EffectKind::Drawback; };
  // Zero counts as a benefit here, unlike for a share.
  if (effect.changeType == EffectConfig::ChangeType::Absolute) return kind(thousandths >= 0);
  const auto type = TypeOf(effect);
  // TypeOf has already logged a name that it couldn't parse.
  if (type == None) return EffectKind::Benefit;
  const auto* const relative = std::ranges::find(kRelativeEffects, type, &std::pair<EffectType, Reading>::first);
  if (relative == std::end(kRelativeEffects)) {
    s_log.Error("The effect [{0}] can't be relative", effect.statType);
    return EffectKind::Neither;
  }
  switch (relative->second) {
    case Reading::HighFactor: return kind(thousandths > 999);
    case Reading::LowFactor: return kind(thousandths < 1000);
    case Reading::Share: return kind(thousandths > 0);
  }
  return EffectKind::Neither;
}

// The pointer leads into the configuration of the effect, so it must not outlive that.
const int* FindModifier(const EffectConfig& effect, Rarity rarity, int level) {
  const auto& ofRarity = effect.modifiersByRarity.Get(rarity);
  if (!ofRarity) {
    s_log.Information("Unable to get modifier by rarity [{0}] for effect [{1}]", rarity, effect.statType);
    return nullptr;
  }
  const auto* const modifier = FindReached(ofRarity->modifierByLevelThousandths, level);
  if (!modifier)
    s_log.Information("Unable to get modifier by level [{0}] for rarity [{1}] for effect [{2}]", level, rarity,
                      effect.statType);
  return modifier;
}

// Keeps the order of the bonus's effects and skips those without a modifier. An effect of unknown
// type can be among the benefits, as None.
std::vector<EffectType> BenefitsOf(const BonusConfig& bonus, Rarity rarity, int level) {
  std::vector<EffectType> types;
  for (const auto& [name, effect] : bonus.effectsByStatType) {
    const auto* const modifier = FindModifier(*effect, rarity, level);
    if (modifier && KindOf(*effect, *modifier) == EffectKind::Benefit) types.push_back(TypeOf(*effect));
  }
  return types;
}

std::string TriggerIconAddress(const Config& config, const SkillConfig& skill, Rarity rarity, int level) {
  const auto trigger = ParseEnum<CardSkillTriggerType>(skill.triggerId);
  if (!trigger) {
    s_log.Error("Unsupported trigger id [{0}] at skill [{1}]", skill.triggerId, skill.id);
    return {};
  }
  // Only this trigger has an icon that depends on an effect, namely on its first drawback at this
  // rarity and level. The others are looked up with None.
  const auto effect =
      trigger == CardSkillTriggerType::AlwaysWithTradeoff ? FirstDrawback(config, skill, rarity, level) : None;
  const auto* const look = VisualConfigProvider::TriggersVisualConfig().TryGetConfig(*trigger, effect);
  if (!look) {
    s_log.Error("Trigger icon not found for TriggerType [{0}], EffectType [{1}]", *trigger, effect);
    return {};
  }
  // Just logged: the reference is returned all the same.
  if (!look->Sprite.IsValid()) s_log.Error("Misconfigured trigger or skill [{0}]", skill.id);
  return look->Sprite.Reference();
}

}  // namespace game::skills
