/*
 * Ties the parts of an aim to the names under which they are stored.
 */
#include "simulation/skills/skill_input.h"

#include "platform/core/fields.h"

namespace game::simulation {

void SkillInput::Visit(Fields& fields) {
  fields("position", position);
  fields("direction", direction);
  fields("targetRef", targetRef);
}

}  // namespace game::simulation
