#include "simulation/skills/commands.h"

#include "platform/core/fields.h"

namespace game::simulation {

void ActivateSkillCommand::Visit(Fields& fields) {
  fields("skillHashCode", skillHashCode);
  fields("skillInput", skillInput);
}

void ActivateSquadSkillCommand::Visit(Fields& fields) {
  fields("entityRef", entityRef);
  fields("skillInput", skillInput);
}

}  // namespace game::simulation
