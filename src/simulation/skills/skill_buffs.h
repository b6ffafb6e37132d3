// Finds the entities that get the buffs of a used skill.
#pragma once

#include "simulation/skills/skill_data.h"

namespace game::simulation {

// A skill at the moment of its use.
struct SkillCast {
  PlayerRef player;
  EntityRef caster;  // the player's avatar or bot, or the squad whose skill it is
  SkillInput input;
  FP activateTime;  // of the battle
};

void ApplyBuffs(Frame& frame, const SkillData& data, const SkillCast& cast);

}  // namespace game::simulation
