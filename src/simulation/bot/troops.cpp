/*
 * Hands the fields of a bot's capture point and scenery components to a Fields visitor, each under
 * a name given as a string, so renaming a member doesn't change what the visitor sees.
 */
#include "simulation/bot/troops.h"

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"

namespace game::simulation {

void CapturePointsManager::Visit(Fields& fields) {
  fields("pointsOrderData", pointsOrderData);
  fields("updateRate", updateRate);
  fields("updateRateTimer", updateRateTimer);
  fields("units", units);
  fields("dynamicWeights", dynamicWeights);
  fields("blockNonSceneryBehaviour", blockNonSceneryBehaviour);
}

void SceneryTroopsAllocation::Visit(Fields& fields) {
  fields("info", info);
  fields("activeSceneries", activeSceneries);
  fields("completedSceneries", completedSceneries);
}

}  // namespace game::simulation
