/*
 * Names the fields of the AI's components for a Fields visitor; UnitAI passes its task on as a
 * whole, and the task's reserved field is left out.
 */
#include "simulation/behaviour/unit_ai.h"

#include "platform/core/fields.h"

namespace game::simulation {

void PassiveAIInitializer::Visit(Fields& fields) {
  fields("BlackboardInitializer", BlackboardInitializer);
  fields("Config", Config);
  fields("Root", Root);
}

void AITask::Visit(Fields& fields) {
  fields("taskData", taskData);
  fields("target", target);
  fields("type", type);
  fields("value", value);
  fields("ignoreTaskTimer", ignoreTaskTimer);
}

void UnitAI::Visit(Fields& fields) {
  fields("task", task);
  fields("taskTimer", taskTimer);
}

}  // namespace game::simulation
