/*
 * Gives visitors the named members of a general, of his skills' state in a battle, and of the
 * squad skills and delayed spawns that lie on entities. Each record lists its own members, and
 * records within records bring their own lists.
 */
#include "simulation/skills/general.h"

#include "platform/core/fields.h"

namespace game::simulation {

void GeneralPassiveSkill::Visit(Fields& fields) {
  fields("idHashcode", idHashcode);
  fields("modifier", modifier);
}

void SkillModifiers::Visit(Fields& fields) {
  fields("idHashcode", idHashcode);
  fields("modifier", modifier);
}

void General::Visit(Fields& fields) {
  fields("idHash", idHash);
  fields("level", level);
  fields("skillIds", skillIds);
  fields("passiveSkills", passiveSkills);
}

// The member reserved is not listed. An activateTime of FP::kMin is a meaningful value here: the
// skill has not been used yet.
void SkillState::Visit(Fields& fields) {
  fields("activateTime", activateTime);
  fields("skillInput", skillInput);
  fields("type", type);
  fields("idHashcode", idHashcode);
  fields("activateCount", activateCount);
}

void SkillStates::Visit(Fields& fields) {
  fields("skillStates", skillStates);
  fields("cheatResourceType", cheatResourceType);
}

// The cooldown is the squad's remaining time, not the length set in the skill's data.
void SquadSkillApplier::Visit(Fields& fields) {
  fields("skillDataRef", skillDataRef);
  fields("cooldown", cooldown);
}

void DelayedSpawnSkill::Visit(Fields& fields) {
  fields("EntityPrototypeRef", EntityPrototypeRef);
  fields("DelaySeconds", DelaySeconds);
  fields("DelaySecondsLeft", DelaySecondsLeft);
  fields("Position", Position);
  fields("Rotation", Rotation);
}

}  // namespace game::simulation
