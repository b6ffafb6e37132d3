/*
 * Hands the configuration of capture orders and scenery troops to a Fields visitor. The types
 * build on each other: an order holds points with the squads and conditions for them, and a list
 * of sceneries holds the troops for each. The strings name the fields for the visitor,
 * independently of the members.
 */
#include "simulation/bot/troops_data.h"

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"

namespace game::simulation {

void CapturePointsOrderData::SquadToCapture::Visit(Fields& fields) {
  fields("squadAsset", squadAsset);
  fields("amount", amount);
}

void CapturePointsOrderData::CapturePointOrderInfo::Visit(Fields& fields) {
  fields("pointId", pointId);
  fields("state", state);
  fields("squadsInfo", squadsInfo);
  fields("conditions", conditions);
}

void CapturePointsOrderData::Visit(Fields& fields) { fields("pointsOrder", pointsOrder); }

void AllocatedTroopsInfo::Visit(Fields& fields) {
  fields("id", id);
  fields("amount", amount);
  fields("task", task);
}

void SceneryTroopsAllocationData::Visit(Fields& fields) {
  fields("activatedNeedsOr", activatedNeedsOr);
  fields("completedNeedsOr", completedNeedsOr);
  fields("troopsInfo", troopsInfo);
}

void SceneriesTroopsAllocationData::Visit(Fields& fields) { fields("sceneries", sceneries); }

}  // namespace game::simulation
