// Effects of skills that are used.
#pragma once

#include "simulation/skills/skill_buffs.h"

namespace game::simulation {

// Uses a skill of the player's general, if it is ready, and pays for it. Says whether it was.
bool TryActivateSkill(Frame& frame, PlayerRef player, EntityRef caster, std::int32_t idHashcode,
                      const SkillInput& input);

// All that a skill does at once; of general and squads alike.
void ActivateSkillInstantly(Frame& frame, const SkillData& data, const SkillCast& cast, FP voidZoneDamageMultiplier);

// The wider view that a skill gives to a point or headquarters of its player's team. A second one changes nothing.
void AddBuffToCapturePoint(Frame& frame, EntityRef point, const SkillData& data, FP activateTime, FP duration);
void RemoveBuffFromCapturePoint(Frame& frame, EntityRef point);

}  // namespace game::simulation
