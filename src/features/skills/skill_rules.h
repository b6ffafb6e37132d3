// Rules of unit cards' skills: prices, effects and limits.
//
// The configuration may lack anything that is asked for here. That is logged, and the answer is a neutral one.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "framework/utils/enums.h"
#include "protomodel/cards/common.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "protomodel/skill/skill.proto.h"
#include "simulation/buffs/effect.h"

namespace game::skills {

using protomodel::cards::Rarity;
using protomodel::config::Config;
using protomodel::player::Profile;
using protomodel::skill::BonusConfig;
using protomodel::skill::EffectConfig;
using protomodel::skill::Skill;
using protomodel::skill::SkillConfig;
using simulation::EffectType;

inline constexpr auto SkillCurrency = protomodel::common::CurrencyId::SkillPoints;
inline constexpr auto DefaultSkillRarity = Rarity::Common;
inline constexpr auto MaxSkillRarity = Rarity::Legendary;
inline constexpr int DefaultSkillLevel = 1;

// Flags.
enum class UnitSkillViewUpgradeAvailability : std::uint8_t {
  None = 0,
  Level = 1,  // the next one can be paid
  Rarity = 2,
  MaxLevel = 4,  // of the skill's rarity
  MaxRarity = 8,
};
constexpr UnitSkillViewUpgradeAvailability operator|(UnitSkillViewUpgradeAvailability a,
                                                     UnitSkillViewUpgradeAvailability b) {
  return static_cast<UnitSkillViewUpgradeAvailability>(static_cast<int>(a) | static_cast<int>(b));
}

struct UpgradeParameters {
  UnitSkillViewUpgradeAvailability availability{};
  int levelCost = 0;
  int rarityCost = 0;
  bool operator==(const UpgradeParameters&) const = default;
};
UpgradeParameters GetUpgradeParameters(std::int64_t skillPoints, const Config& config, int level, Rarity rarity);
int MaxLevelOf(const Config& config, Rarity rarity);  // 0 for a rarity that skills don't have

// The skill with its bonus; null when either is missing.
struct SkillContent {
  std::shared_ptr<const SkillConfig> skill;
  std::shared_ptr<const BonusConfig> bonus;
  explicit operator bool() const { return skill && bonus; }
};
SkillContent FindSkill(const Config& config, std::string_view skillId);

enum class EffectKind : std::uint8_t { Neither, Benefit, Drawback };
EffectKind KindOf(const EffectConfig& effect, int thousandths);
const int* FindModifier(const EffectConfig& effect, Rarity rarity, int level);  // in thousandths; null when missing

std::vector<EffectType> BenefitsOf(const BonusConfig& bonus, Rarity rarity, int level);
// Empty when the trigger has no icon.
std::string TriggerIconAddress(const Config& config, const SkillConfig& skill, Rarity rarity, int level);

}  // namespace game::skills
