#pragma once

#include <string>
#include <string_view>

#include "features/skills/skill_rules.h"

namespace game::skills {

// What the skill does for the card's unit, with its strength in percent and, if wanted, what the next level adds.
std::string GetDescription(std::string_view cardId, Rarity rarity, int skillLevel, bool showNextLvlDelta,
                           const SkillContent& content);

std::string ShortLevelText(int level);  // "LV 3"

}  // namespace game::skills
