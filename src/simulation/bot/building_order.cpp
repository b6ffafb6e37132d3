/*
 * Passes a bot's order state to a Fields visitor, members under their own names, so whatever walks
 * the fields meets running values such as the timers and the current variant beside the references
 * to the orders.
 */
#include "simulation/bot/building_order.h"

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"

namespace game::simulation {

void EntityBuildingManager::Visit(Fields& fields) {
  fields("buildingOrderVariants", buildingOrderVariants);
  fields("playerReplacingBuildingOrder", playerReplacingBuildingOrder);
  fields("buildingOrderData", buildingOrderData);
  fields("debug_buildingOrder", debug_buildingOrder);
  fields("buildingTimers", buildingTimers);
  fields("delay", delay);
  fields("updateRate", updateRate);
  fields("updateRateTimer", updateRateTimer);
  fields("currentVariantIndex", currentVariantIndex);
  fields("needIncreaseTier", needIncreaseTier);
  fields("useVariants", useVariants);
}

}  // namespace game::simulation
