/*
 * Writes the description of a skill for the player. GetDescription puts the unit's name, the
 * strength and, for a bonus that lasts a time, its seconds into the translated text. ModifierText
 * supplies the strength, on request with the gain of the next level in a second colour. Strengths
 * stay whole tenths of a percent until Percent writes them, so that comparing and subtracting them
 * is exact.
 */
#include "features/skills/skill_texts.h"

#include <cstdlib>
#include <optional>

#include "framework/logging/log_manager.h"
#include "framework/utils/display_text.h"
#include "platform/core/player_numbers.h"
#include "platform/localisation/localisation.h"
#include "ui/visual/visual_config.h"

namespace game::skills {
namespace {

const LoggerOf<class UnitSkillDescriptionFactory> s_log;

// The strength of the first benefit in tenths of a percent: whole numbers, so that 15% never becomes 15.0%.
std::optional<int> StrengthOf(const BonusConfig& bonus, Rarity rarity, int level) {
  // Later benefits are ignored: the text has room for one strength.
  for (const auto& [name, effect] : bonus.effectsByStatType) {
    const auto* const modifier = FindModifier(*effect, rarity, level);
    if (!modifier || KindOf(*effect, *modifier) != EffectKind::Benefit) continue;
    const simulation::Effect inBattle{.type = ParseEnum<EffectType>(effect->statType).value_or(EffectType::None)};
    // A relative modifier counts by its distance from 1000, so 1150 and 850 both give 150, which
    // is 15%. An absolute one is taken as it is.
    return inBattle.IsAbsolute() ? *modifier : std::abs(*modifier - 1000);
  }
  return std::nullopt;
}

// The divisor is a floating-point number to keep the tenth: 155 becomes 15.5.
std::string Percent(int tenths) { return FormatForPlayer("{0}%", tenths / 10.0); }

// With 150 now and 175 at the next level, 15% is followed by +2.5%. Without a benefit the strength
// is shown as 0%.
std::string ModifierText(Rarity rarity, int level, bool showNextLvlDelta, const BonusConfig& bonus) {
  const auto strength = StrengthOf(bonus, rarity, level).value_or(0);
  auto text = "<color=white>" + Percent(strength) + "</color>";
  // If the next level has no benefit to show, the present strength stands in for it, and the gain
  // is left out.
  const auto next = showNextLvlDelta ? StrengthOf(bonus, rarity, level + 1).value_or(strength) : strength;
  if (next == strength) return text;
  // Only the plus has to be added, as a negative number brings its own sign.
  return text + "<color=#2FCE75>" + (next > strength ? "+" : "") + Percent(next - strength) + "</color>";
}

}  // namespace

// Both parts of the content are dereferenced, so check that it converts to true before the call.
std::string GetDescription(std::string_view cardId, Rarity rarity, int skillLevel, bool showNextLvlDelta,
                           const SkillContent& content) {
  const auto* const look = VisualConfigProvider::SquadResourcesConfig().TryGetResource(std::string(cardId));
  const auto text = Translate(content.skill->localizationDescription);
  const auto unit = look ? Translate(look->shieldNameLocKey) : "";
  const auto strength = ModifierText(rarity, skillLevel, showNextLvlDelta, *content.bonus);
  const int seconds = content.bonus->durationSec;
  const auto description = seconds < 1 ? TryFormat(text, unit, strength) : TryFormat(text, unit, strength, seconds);
  if (!description) s_log.Error("Error while getting skill {0} description", content.skill->id);
  // If the values can't be put in, the player sees the translated text with its placeholders.
  return description.value_or(text);
}

std::string ShortLevelText(int level) { return TranslateWith("Common/LEVEL_SHORT_FORMAT", level); }

}  // namespace game::skills
