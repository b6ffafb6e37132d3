/*
 * Names the fields of the order configuration for a Fields visitor. The nested types have their
 * own Visit, and the variants build on each other: a random variant passes on the conditional
 * one's fields, which in turn passes on those of the plain variant. A new member has to be added
 * here as well to reach the visitor.
 */
#include "simulation/bot/building_order_data.h"

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"

namespace game::simulation {

void BuildingOrderData::BuildingOrderInfo::Visit(Fields& fields) {
  fields("delay", delay);
  fields("selfDelay", selfDelay);
  fields("cheat", cheat);
  fields("instant", instant);
  fields("useSquadId", useSquadId);
  fields("squadId", squadId);
  fields("overrideSquadAsset", overrideSquadAsset);
  fields("unitType", unitType);
  fields("rarity", rarity);
  fields("tier", tier);
  fields("buildingType", buildingType);
  fields("tags", tags);
  fields("needsOr", needsOr);
  fields("buildingEntityCount", buildingEntityCount);
}

void BuildingOrderData::Visit(Fields& fields) {
  fields("cheatTier", cheatTier);
  fields("buildingsOrder", buildingsOrder);
}

void BuildingOrderVariantsConfig::BuildingOrderVariant::Visit(Fields& fields) {
  fields("buildingsOrderRef", buildingsOrderRef);
  fields("buildingsOrder", buildingsOrder);
}

void BuildingOrderVariantsConfig::BuildingOrderConditionalVariant::Visit(Fields& fields) {
  // This Visit hides the inherited one, so without the call both forms of the order would be left
  // out.
  BuildingOrderVariant::Visit(fields);
  fields("conditions", conditions);
}

void BuildingOrderVariantsConfig::BuildingOrderRandomVariant::Entry::Visit(Fields& fields) {
  fields("value", value);
  fields("buildingOrderDataRef", buildingOrderDataRef);
}

void BuildingOrderVariantsConfig::BuildingOrderRandomVariant::Visit(Fields& fields) {
  // Brings in the order fields and the conditions, in that sequence, ahead of the entries.
  BuildingOrderConditionalVariant::Visit(fields);
  fields("entries", entries);
}

void BuildingOrderVariantsConfig::Visit(Fields& fields) {
  fields("buildingOrderVariants", buildingOrderVariants);
  fields("defaultBuildingOrder", defaultBuildingOrder);
}

}  // namespace game::simulation
