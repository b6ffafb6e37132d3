// What the screens that spend skill points share.
#pragma once

#include <memory>
#include <string>

#include "features/skills/skill_rules.h"
#include "framework/controllers_tree/controller.h"
#include "platform/core/container.h"

namespace game::skills {

// Offers to get skill points when the player has too few, and gives whether he can pay now.
Task<bool> CheckAndRefill(int price);

// Where a skill is wanted.
struct SkillSlot {
  std::string cardId;
  int idx = 0;
};

// Asks the backend for the skill, or for a random one when the id is empty. If the answer is lost, the skill is found
// in the profile. Any other failure is shown to the player, and gives null.
Task<std::shared_ptr<const Skill>> SetSkill(SkillSlot slot, std::string skillId, ChildrenPtr children,
                                            std::shared_ptr<Resolver> resolver, CancellationToken token);

}  // namespace game::skills
