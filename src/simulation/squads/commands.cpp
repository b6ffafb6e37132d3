#include "simulation/squads/commands.h"

#include "platform/core/fields.h"

namespace game::simulation {

void AbstractUnitsCommand::Visit(Fields& fields) { fields("selected", selected); }

void AttackOnArea::Visit(Fields& fields) {
  AbstractUnitsCommand::Visit(fields);
  fields("area", area);
}

void AttackUnit::Visit(Fields& fields) {
  AbstractUnitsCommand::Visit(fields);
  fields("unitRef", unitRef);
}

void MoveCommand::Visit(Fields& fields) {
  AbstractUnitsCommand::Visit(fields);
  fields("target", target);
  fields("lookDirection", lookDirection);
  fields("attackAllowed", attackAllowed);
}

void GatherIntoCarrierCommand::Visit(Fields& fields) {
  AbstractUnitsCommand::Visit(fields);
  fields("squadWithCover", squadWithCover);
  fields("radius", radius);
}

void RecruitSquadCommand::Visit(Fields& fields) {
  fields("creatorRef", creatorRef);
  fields("squadHash", squadHash);
}

void RecruitAndMoveSquadCommand::Visit(Fields& fields) {
  fields("creatorRef", creatorRef);
  fields("squadHash", squadHash);
  fields("target", target);
  fields("lookDirection", lookDirection);
  fields("attackAllowed", attackAllowed);
}

void TargetedRecruitSquadCommand::Visit(Fields& fields) {
  fields("creatorRef", creatorRef);
  fields("squadHash", squadHash);
  fields("target", target);
}

void SetRallyPointCommand::Visit(Fields& fields) { fields("point", point); }

}  // namespace game::simulation
