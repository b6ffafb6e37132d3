/*
 * Hands the references and the building id of both commands to a field visitor, each under its
 * member's name.
 */
#include "simulation/combat/commands.h"

#include "platform/core/fields.h"

namespace game::simulation {

void ConstructBuildingByIdCommand::Visit(Fields& fields) {
  fields("constructionSiteRef", constructionSiteRef);
  fields("buildingIdHashcode", buildingIdHashcode);
}

void CancelConstructBuildingCommand::Visit(Fields& fields) { fields("buildingRef", buildingRef); }

}  // namespace game::simulation
