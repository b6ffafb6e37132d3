// Finds skills and the upgrades of cards.
#pragma once

#include <optional>

#include "simulation/model/engine.h"
#include "simulation/skills/modifiers.h"

namespace game::simulation {

struct SkillData;

// None for a skill that this battle doesn't know.
const SkillData* GetSkillDataByHashcode(const Frame& frame, std::int32_t idHashcode);

// The tags of a squad's or unit's card, from its player's deck.
std::optional<EntityTag> TryGetTag(const Frame& frame, EntityRef entity);

}  // namespace game::simulation
