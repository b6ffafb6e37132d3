/*
 * Applies a building's data to its entity and works out prices that fall in steps as the game goes
 * on. Armed buildings get their weapons and damage settings first, and pillboxes and watchtowers
 * then add their view range. A tier's price follows from the step that the play time has reached.
 * The lists of fields at the end build on each other in the same way, base class first.
 */
#include "simulation/buildings/building_data.h"

#include <algorithm>

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"
#include "simulation/combat/damageable.h"
#include "simulation/combat/detection.h"
#include "simulation/combat/events.h"
#include "simulation/flow/globals.h"
#include "simulation/weapons/damager.h"

namespace game::simulation {

void ArmedBuildingData::ApplyBuildingDataDependencies(Frame& frame, EntityRef building) const {
  // Data without weapons disarms the building, and the event is raised only if there was a Damager
  // to remove.
  if (weaponsSpawns.empty()) {
    if (frame.Remove<Damager>(building)) frame.Raise<EventOnDamagerDestroyed>(building);
  } else if (auto* const damager = frame.Get<Damager>(building)) {
    damager->automatic = true;
    damager->assetAttackPriority = attackPriority;
    // The order counts: the weapons are made anew from the new spawns, and the range is then
    // calculated from those weapons.
    damager->ReplaceWeaponSpawns(frame, weaponsSpawns);
    damager->ReInitializeWeapons(frame, building);
    damager->CalculateAgroRangeFromWeapon(frame);
  } else {
    Damager added{.assetAttackPriority = attackPriority, .enabled = true, .automatic = true};
    // The spawns go in before the component is set, so that it is added with them in place.
    added.ReplaceWeaponSpawns(frame, weaponsSpawns);
    frame.Set(building, added);
  }

  // Without damageableData the building keeps its earlier settings. Otherwise the reference is
  // replaced first, as PostInitialize is to work with the new one.
  if (auto* const damageable = frame.Get<Damageable>(building); damageable && damageableData) {
    damageable->assetRef = damageableData;
    PostInitialize(frame, building, *damageable, true);
  }
}

void PillboxBuildingData::ApplyBuildingDataDependencies(Frame& frame, EntityRef building) const {
  ArmedBuildingData::ApplyBuildingDataDependencies(frame, building);
  // A pillbox whose data names no view range keeps the one it has.
  if (auto* const view = frame.Get<ViewRange>(building); view && viewRangeDataRef) view->assetRef = viewRangeDataRef;
}

void WatchtowerBuildingData::ApplyBuildingDataDependencies(Frame& frame, EntityRef building) const {
  ArmedBuildingData::ApplyBuildingDataDependencies(frame, building);
  if (auto* const view = frame.Get<ViewRange>(building)) view->assetRef = viewRangeData;
}

std::int32_t ConstructionData::TierLevelInfo::GetPrice(const Frame& frame) const {
  return GetPrice(frame.Globals<Globals>().timestampSeconds.ToInt());
}

// From 100 to 40 in 3 steps of 10 seconds, starting at 60, each step takes off 20: the price is
// 100 at 59, 80 at 60, 60 at 75 and 40 from 80 on.
std::int32_t ConstructionData::TierLevelInfo::GetPrice(std::int32_t playTimeSec) const {
  // Guards the division below; without steps or a step time the price stays at startPrice.
  if (numberOfSteps == 0 || stepTime == 0) return startPrice;
  const auto step = FP(startPrice - endPrice) / numberOfSteps;
  // The reduction is rounded up: from 100 to 50 in 3 steps, the first takes off 17, not 16.67, and
  // leaves 83. The price can't fall below 0.
  return std::max(0, startPrice - Ceiling(step * CurrentStep(playTimeSec)).ToInt());
}

std::int32_t ConstructionData::TierLevelInfo::CurrentStep(std::int32_t playTimeSec) const {
  if (playTimeSec < startTime) return 0;
  // The 1 is added because the first step falls at startTime itself. With no step time all steps
  // are taken at once.
  return stepTime == 0 ? numberOfSteps : std::min(numberOfSteps, (playTimeSec - startTime) / stepTime + 1);
}

void BuildingData::Visit(Fields& fields) {
  fields("id", id);
  fields("buildingType", buildingType);
  fields("vicinityRadius", vicinityRadius);
  fields("prototype", prototype);
  fields("cost", cost);
}

// The base class lists its fields first, so each derived list has to add only its own.
void CommonBuildingData::Visit(Fields& fields) {
  BuildingData::Visit(fields);
  fields("buildingTime", buildingTime);
  fields("startHealthPercent", startHealthPercent);
  fields("reconstructionTime", reconstructionTime);
}

void ArmedBuildingData::Visit(Fields& fields) {
  CommonBuildingData::Visit(fields);
  fields("damageableData", damageableData);
  fields("weaponsSpawns", weaponsSpawns);
  fields("attackPriority", attackPriority);
}

void PillboxBuildingData::Visit(Fields& fields) {
  ArmedBuildingData::Visit(fields);
  fields("viewRangeDataRef", viewRangeDataRef);
}

void WatchtowerBuildingData::Visit(Fields& fields) {
  ArmedBuildingData::Visit(fields);
  fields("viewRangeData", viewRangeData);
}

void ConstructionData::TierLevelInfo::Visit(Fields& fields) {
  fields("priceTime", priceTime);
  fields("startPrice", startPrice);
  fields("endPrice", endPrice);
  fields("startTime", startTime);
  fields("stepTime", stepTime);
  fields("numberOfSteps", numberOfSteps);
}

void ConstructionData::HeadquartersInfo::Visit(Fields& fields) {
  fields("headquartersRef", headquartersRef);
  fields("hqPillboxRef", hqPillboxRef);
}

void ConstructionData::Visit(Fields& fields) {
  fields("tiers", tiers);
  fields("headquartersInfo", headquartersInfo);
  fields("availableBuildings", availableBuildings);
  fields("constructionCancellationCooldownSeconds", constructionCancellationCooldownSeconds);
}

}  // namespace game::simulation
