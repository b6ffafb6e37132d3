/*
 * Gives the statistics their field names and their dictionaries. Each Visit hands the fields of
 * its struct to a visitor under fixed names, and a nested struct or a dictionary goes over as a
 * single field. Prepare has the frame make the dictionaries, which a PlayerStatistics holds only
 * as references. It has to run before the first count, because the counting code resolves a
 * dictionary and adds to it without asking whether it was made. A new dictionary therefore needs a
 * line in both functions.
 */
#include "simulation/flow/player_statistics.h"

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"

namespace game::simulation {

// The total is passed as a stored value like the others and is not summed up from them here, so
// whoever counts supply has to raise it itself.
void SupplySpendData::Visit(Fields& fields) {
  fields("pillbox", pillbox);
  fields("tier1units", tier1units);
  fields("tier2units", tier2units);
  fields("tier2unlock", tier2unlock);
  fields("tier3units", tier3units);
  fields("tier3unlock", tier3unlock);
  fields("total", total);
  fields("upgradePillbox", upgradePillbox);
  fields("upgradeWatchTower", upgradeWatchTower);
  fields("watchTower", watchTower);
}

// The id goes over as a plain number, so from it alone a visitor can't tell whether it belongs to
// a squad's prototype or to a building's data.
void BuildingOrderElementData::Visit(Fields& fields) {
  fields("id", id);
  fields("tags", tags);
  fields("supply", supply);
  fields("tier", tier);
  fields("rarity", rarity);
  fields("unitType", unitType);
}

void ListIds::Visit(Fields& fields) { fields("ids", ids); }

// Takes the plain counters first, then the dictionaries. A member missing here compiles without
// complaint, yet the visitor never learns of it. The name is a string apart from the member, so
// renaming one leaves the other as it was.
void PlayerStatistics::Visit(Fields& fields) {
  fields("supplyCollected", supplyCollected);
  fields("supplySpend", supplySpend);
  fields("buildingsConstructed", buildingsConstructed);
  fields("buildingsDestroyed", buildingsDestroyed);
  fields("killedSquadsAmount", killedSquadsAmount);
  fields("neutralCoverDestroyedAmount", neutralCoverDestroyedAmount);
  fields("rankMaxUpgradedUnitsAmount", rankMaxUpgradedUnitsAmount);
  fields("resourcePackageCapturedAmount", resourcePackageCapturedAmount);
  fields("resourcePointsCapturedAmount", resourcePointsCapturedAmount);
  fields("skillActivatedCount", skillActivatedCount);
  fields("specializedBuildingAmount", specializedBuildingAmount);
  fields("squadsCreatedAmount", squadsCreatedAmount);
  fields("strategicPointsCapturedAmount", strategicPointsCapturedAmount);
  fields("unitsBuilt", unitsBuilt);
  fields("unitsKilled", unitsKilled);
  fields("firstBloodAchieved", firstBloodAchieved);
  fields("availableBuildingsByType", availableBuildingsByType);
  fields("availableUnitsById", availableUnitsById);
  fields("availableUnitsByRarity", availableUnitsByRarity);
  fields("availableUnitsByTier", availableUnitsByTier);
  fields("availableUnitsByType", availableUnitsByType);
  fields("recruitConfigsByMetaHashcode", recruitConfigsByMetaHashcode);
  fields("createdUnitsById", createdUnitsById);
  fields("createdUnitsByTags", createdUnitsByTags);
  fields("createdUnitsByTier", createdUnitsByTier);
  fields("unitsBuiltByType", unitsBuiltByType);
  fields("lostSquadsById", lostSquadsById);
  fields("killedSquadsById", killedSquadsById);
  fields("killedSquadsByTags", killedSquadsByTags);
  fields("killedSquadsByTier", killedSquadsByTier);
  fields("killedSquadsByType", killedSquadsByType);
  fields("damageById", damageById);
  fields("damageByInCover", damageByInCover);
  fields("damageByEntityTags", damageByEntityTags);
  fields("damageByEntityType", damageByEntityType);
  fields("receivedDamageById", receivedDamageById);
  fields("blockDamageById", blockDamageById);
  fields("unitEfficiencyById", unitEfficiencyById);
  fields("restoredHealthById", restoredHealthById);
  fields("restoredHealthByEntityType", restoredHealthByEntityType);
  fields("restoredHealthByUnitType", restoredHealthByUnitType);
  fields("restoredHealthByBuildingType", restoredHealthByBuildingType);
  fields("buildingsConstructedByType", buildingsConstructedByType);
  fields("buildingsDestroyedByType", buildingsDestroyedByType);
  fields("ownBuildingsDestroyedByType", ownBuildingsDestroyedByType);
  fields("specializedBuildingsByType", specializedBuildingsByType);
}

// Allocates every dictionary of the struct and leaves the plain counters alone. The lists inside
// ListIds values are not made here, so code that adds such a value has to see to its list.
void PlayerStatistics::Prepare(Frame& frame) {
  frame.Allocate(availableBuildingsByType);
  frame.Allocate(availableUnitsById);
  frame.Allocate(availableUnitsByRarity);
  frame.Allocate(availableUnitsByTier);
  frame.Allocate(availableUnitsByType);
  frame.Allocate(recruitConfigsByMetaHashcode);
  frame.Allocate(createdUnitsById);
  frame.Allocate(createdUnitsByTags);
  frame.Allocate(createdUnitsByTier);
  frame.Allocate(unitsBuiltByType);
  frame.Allocate(lostSquadsById);
  frame.Allocate(killedSquadsById);
  frame.Allocate(killedSquadsByTags);
  frame.Allocate(killedSquadsByTier);
  frame.Allocate(killedSquadsByType);
  frame.Allocate(damageById);
  frame.Allocate(damageByInCover);
  frame.Allocate(damageByEntityTags);
  frame.Allocate(damageByEntityType);
  frame.Allocate(receivedDamageById);
  frame.Allocate(blockDamageById);
  frame.Allocate(unitEfficiencyById);
  frame.Allocate(restoredHealthById);
  frame.Allocate(restoredHealthByEntityType);
  frame.Allocate(restoredHealthByUnitType);
  frame.Allocate(restoredHealthByBuildingType);
  frame.Allocate(buildingsConstructedByType);
  frame.Allocate(buildingsDestroyedByType);
  frame.Allocate(ownBuildingsDestroyedByType);
  frame.Allocate(specializedBuildingsByType);
}

}  // namespace game::simulation
