/*
 * Lists by name the fields of the building and construction records, and allocates the one
 * collection among them, the dictionary of buildings that a player may build.
 */
#include "simulation/buildings/building.h"

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"

namespace game::simulation {

// The reserved member is left out, so a value put there would not reach whoever walks the fields.
void Building::Visit(Fields& fields) {
  fields("assetConf", assetConf);
  fields("buildingHealth", buildingHealth);
  fields("buildingTimeLeft", buildingTimeLeft);
  fields("startHealthPercent", startHealthPercent);
  fields("initial", initial);
  fields("isBuilt", isBuilt);
  fields("isUpgrading", isUpgrading);
}

void BuildingReconstructionComponent::Visit(Fields& fields) {
  fields("newBuildingDataRef", newBuildingDataRef);
  fields("timeLeft", timeLeft);
}

void BuildingConstructor::Visit(Fields& fields) {
  fields("constructionDataRef", constructionDataRef);
  fields("availableBuildingData", availableBuildingData);
}

void ConstructionPoint::Visit(Fields& fields) {
  fields("construction", construction);
  fields("constructionsFilter", constructionsFilter);
  fields("capturePointId", capturePointId);
  fields("zoneRadius", zoneRadius);
}

void ConstructionCancellationCooldown::Visit(Fields& fields) { fields("cancellationCooldown", cancellationCooldown); }

void ConstructionObstacle::Visit(Fields& fields) { fields("radius", radius); }

void ConstructionTask::Visit(Fields& fields) {
  fields("buildingAsset", buildingAsset);
  fields("buildingTime", buildingTime);
  fields("cost", cost);
}

// The dictionary has to be allocated before buildings are entered in it. Nothing else is set up
// here; constructionDataRef keeps the value that it has.
void BuildingConstructor::Prepare(Frame& frame) { frame.Allocate(availableBuildingData); }

}  // namespace game::simulation
