// Payments with skill points.
#pragma once

#include <memory>
#include <string>

#include "features/skills/skill_rules.h"
#include "platform/core/cancellation.h"
#include "platform/tasks/task.h"

namespace game::skills {

// Offers to get skill points when the player has too few, and gives whether he can pay now.
Task<bool> CheckAndRefill(int price);

// Where a skill is wanted.
struct SkillSlot {
  std::string cardId;
  int idx = 0;
};

std::shared_ptr<const Skill> FindHeldSkill(const SkillSlot& slot);

// A random skill for an occupied place is paid for before the player chooses between the two, and the game may end in
// between. This device remembers that until he has chosen.
void ForgetChoice();
std::shared_ptr<const protomodel::skill::TemporarySkill> FindUnchosenSkill();  // null without one

// Asks the backend for the skill, or for a random one when the id is empty. If the answer is lost, the skill is found
// in the profile. Any other failure is shown to the player, and gives null.
Task<std::shared_ptr<const Skill>> SetSkill(SkillSlot slot, std::string skillId, CancellationToken token);

}  // namespace game::skills
