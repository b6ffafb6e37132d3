// The lists of fields of this folder's records, and the collections that components begin with.
#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"
#include "simulation/bot/bot.h"
#include "simulation/bot/bot_data.h"
#include "simulation/bot/building_order.h"
#include "simulation/bot/building_order_data.h"
#include "simulation/bot/influence_map.h"
#include "simulation/bot/troops.h"
#include "simulation/bot/troops_data.h"

namespace game::simulation {

// The text passed with a field is its name for the visitor. It is separate from the member, so
// renaming one doesn't rename the other.
void BotRetreatSettings::Visit(Fields& fields) {
  fields("retreatMaxHealth", retreatMaxHealth);
  fields("retreatMinHealth", retreatMinHealth);
}

// A member left out of this list is invisible to anything that walks the record through Fields, so
// a new member needs a line here too.
void Bot::Visit(Fields& fields) {
  fields("aipData", aipData);
  fields("battlePointsIncomeScale", battlePointsIncomeScale);
  fields("buildingHealthScale", buildingHealthScale);
  fields("damageScale", damageScale);
  fields("healthScale", healthScale);
  fields("activateTimer", activateTimer);
  fields("pillboxDestroyedInPointCooldown", pillboxDestroyedInPointCooldown);
  fields("watchtowerDestroyedInPointCooldown", watchtowerDestroyedInPointCooldown);
  // This is a record with its own Visit, not a plain value like the scales above.
  fields("retreatSettings", retreatSettings);
  fields("deckSize", deckSize);
  // Having a Bot component doesn't make a player a bot: the systems that send squads skip it while
  // this flag is false.
  fields("isBot", isBot);
  fields("isReplacingPlayer", isReplacingPlayer);
  fields("debugAIP", debugAIP);
  fields("debugBuildingOrder", debugBuildingOrder);
  fields("debugTroopAllocation", debugTroopAllocation);
}

void BotGeneralSkillsUser::Visit(Fields& fields) {
  fields("generalSkillsUsageData", generalSkillsUsageData);
  fields("lastCheckAttemptSeconds", lastCheckAttemptSeconds);
}

void BotSquadRetreatHealth::Visit(Fields& fields) { fields("value", value); }

// Several of these weights are used in a narrower or different way than their names suggest;
// GetEntityStrategicValue shows how they enter the strategic map.
void AIPData::AIPersonality::Visit(Fields& fields) {
  fields("minMatchingForceRatio", minMatchingForceRatio);
  fields("threatPriority", threatPriority);
  fields("distancePriority", distancePriority);
  fields("defensivePriority", defensivePriority);
  // The strategic map adds this as a plain amount for each enemy generator and multiplies nothing
  // by it.
  fields("resourceGeneratorStrategicValueMultiplier", resourceGeneratorStrategicValueMultiplier);
  fields("strategicPointStrategicValue", strategicPointStrategicValue);
  // It is added for enemy entities that have a Squad component, not for everything that has a
  // Damager.
  fields("damagerStrategicValue", damagerStrategicValue);
  // Of all enemy buildings, only a headquarters earns this value on the strategic map.
  fields("buildingStrategicValue", buildingStrategicValue);
  fields("resourcePackageStrategicValue", resourcePackageStrategicValue);
  fields("enemyCommandCenterOffensiveValue", enemyCommandCenterOffensiveValue);
  // This is a reach in regions, not a number of repeated passes: with 3, the threat of the
  // headquarters gets to regions up to three away.
  fields("enemyCommandCenterRelaxationCycles", enemyCommandCenterRelaxationCycles);
  // It is divided by the distance, so 0.5 passes on half of the value to a neighbour and a quarter
  // to a region two away.
  fields("enemyCommandCenterRelaxationCoefficient", enemyCommandCenterRelaxationCoefficient);
  fields("offensiveDefensivePercentInRegionDiffToOccupy", offensiveDefensivePercentInRegionDiffToOccupy);
  fields("offensiveDefensivePercentInRegionDiffToUpgradeBuilding",
         offensiveDefensivePercentInRegionDiffToUpgradeBuilding);
  fields("minHealthPercentToUpgrade", minHealthPercentToUpgrade);
  fields("squadBuildingSpecializationRatio", squadBuildingSpecializationRatio);
  fields("needsAnd", needsAnd);
}

void AIPData::Visit(Fields& fields) { fields("personalities", personalities); }

void BattlingPlayerSquadsVariant::Visit(Fields& fields) {
  fields("squadsInBattlePercentage", squadsInBattlePercentage);
  fields("lastFireTimeBattleDetectionSeconds", lastFireTimeBattleDetectionSeconds);
}

void TargetedLowHealthIdlingEnemySquadVariant::Visit(Fields& fields) {
  fields("squadHealthThreshold", squadHealthThreshold);
  fields("idlingTimeSeconds", idlingTimeSeconds);
}

void BotGeneralSkillsUsageData::Entry::Visit(Fields& fields) {
  fields("skillConnector", skillConnector);
  fields("usage", usage);
}

void BotGeneralSkillsUsageData::Visit(Fields& fields) {
  fields("skillUsageOrder", skillUsageOrder);
  fields("checkPeriodSeconds", checkPeriodSeconds);
  fields("variability", variability);
}

// Deploy turns the position into the target of a move and the rotation into the direction to look
// in.
void BotSquadTaskData::Visit(Fields& fields) {
  fields("completeTaskNeedsOr", completeTaskNeedsOr);
  fields("position", position);
  fields("rotation", rotation);
}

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
  // The base fields have to be visited by hand, as a derived Visit hides the one it inherits.
  // Without this call buildingsOrderRef and buildingsOrder would be lost.
  BuildingOrderVariant::Visit(fields);
  fields("conditions", conditions);
}

void BuildingOrderVariantsConfig::BuildingOrderRandomVariant::Entry::Visit(Fields& fields) {
  fields("value", value);
  fields("buildingOrderDataRef", buildingOrderDataRef);
}

void BuildingOrderVariantsConfig::BuildingOrderRandomVariant::Visit(Fields& fields) {
  // This call brings in three fields through two levels of bases: buildingsOrderRef,
  // buildingsOrder and conditions. The entries then come last.
  BuildingOrderConditionalVariant::Visit(fields);
  fields("entries", entries);
}

// The default order is kept apart from the variants, as a field of its own.
void BuildingOrderVariantsConfig::Visit(Fields& fields) {
  fields("buildingOrderVariants", buildingOrderVariants);
  fields("defaultBuildingOrder", defaultBuildingOrder);
}

void InfluenceMap::Visit(Fields& fields) {
  fields("defensiveMap", defensiveMap);
  fields("globalOffensiveMap", globalOffensiveMap);
  fields("offensiveMap", offensiveMap);
  fields("strategicValueMap", strategicValueMap);
  // It holds only sums in progress and is zeroed at the start of each relaxation, yet it is
  // visited like the lasting grids.
  fields("tempMap", tempMap);
}

// There is no temporary grid here; the steps that need one borrow tempMap from the InfluenceMap of
// the same bot.
void ScheduledDefensiveMap::Visit(Fields& fields) {
  fields("scheduledDefensiveMap", scheduledDefensiveMap);
  fields("squadDefensiveMap", squadDefensiveMap);
  fields("squadOffensiveMap", squadOffensiveMap);
}

// Settings and running state share this record: updateRate is the limit, and updateRateTimer is
// the time counted towards it since the last decision.
void CapturePointsManager::Visit(Fields& fields) {
  fields("pointsOrderData", pointsOrderData);
  fields("updateRate", updateRate);
  fields("updateRateTimer", updateRateTimer);
  // The contents are rebuilt for each attempt to gather squads, so they carry no decision from one
  // pass to the next.
  fields("units", units);
  fields("dynamicWeights", dynamicWeights);
  fields("blockNonSceneryBehaviour", blockNonSceneryBehaviour);
}

void SceneryTroopsAllocation::Visit(Fields& fields) {
  fields("info", info);
  // This and the next collection hold indices into the list of sceneries that info refers to, so
  // their meaning depends on the order of that list.
  fields("activeSceneries", activeSceneries);
  fields("completedSceneries", completedSceneries);
}

void CapturePointsOrderData::SquadToCapture::Visit(Fields& fields) {
  fields("squadAsset", squadAsset);
  // The number of squads to send is exact: the search takes no more than this and gives up the
  // entry if it finds fewer.
  fields("amount", amount);
}

// The conditions must all hold, and the point must be in the given state as the bot's team sees
// it, before squads are even looked for.
void CapturePointsOrderData::CapturePointOrderInfo::Visit(Fields& fields) {
  fields("pointId", pointId);
  fields("state", state);
  fields("squadsInfo", squadsInfo);
  fields("conditions", conditions);
}

// The order is a priority: the first entry that can be served ends the search.
void CapturePointsOrderData::Visit(Fields& fields) { fields("pointsOrder", pointsOrder); }

// The id is matched by its hash code with that of a living squad, and the task is the asset that
// tells the squad where to stand.
void AllocatedTroopsInfo::Visit(Fields& fields) {
  fields("id", id);
  fields("amount", amount);
  fields("task", task);
}

void SceneryTroopsAllocationData::Visit(Fields& fields) {
  // One fulfilled need out of this list is enough, and the same goes for completedNeedsOr. If
  // completedNeedsOr is empty, the scenery is never marked as completed.
  fields("activatedNeedsOr", activatedNeedsOr);
  fields("completedNeedsOr", completedNeedsOr);
  fields("troopsInfo", troopsInfo);
}

void SceneriesTroopsAllocationData::Visit(Fields& fields) { fields("sceneries", sceneries); }

// These two collections live in the frame's storage and are allocated here. The ones in
// CapturePointsManager and SceneryTroopsAllocation are allocated by the OnAdded handlers of their
// systems.
void Bot::Prepare(Frame& frame) {
  frame.Allocate(pillboxDestroyedInPointCooldown);
  frame.Allocate(watchtowerDestroyedInPointCooldown);
}

}  // namespace game::simulation
