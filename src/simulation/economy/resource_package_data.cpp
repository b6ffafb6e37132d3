/*
 * Names the members of the supply package configuration for a visitor. The manager's configuration
 * is the root: it holds checkpoints and places by value, and reaches balance settings, prototypes
 * and spawn conditions through asset references. Elements held by value have a Visit of their own,
 * so a field added to one belongs in that type's list.
 */
#include "simulation/economy/resource_package_data.h"

#include "platform/core/fields.h"

namespace game::simulation {

void ResourcePackagePointBalanceConfig::Visit(Fields& fields) {
  fields("captureSpeed", captureSpeed);
  fields("invadeSpeed", invadeSpeed);
  fields("recoverSpeed", recoverSpeed);
}

void ResourcePackagePointSpawnCheckpointData::Visit(Fields& fields) {
  fields("seconds", seconds);
  fields("tresholdScore", tresholdScore);
  fields("supply", supply);
}

void ResourcePackagePointSpawnData::Visit(Fields& fields) {
  fields("location", location);
  fields("rotationY", rotationY);
  fields("spawnZone", spawnZone);
  // A reference, so several places can share one balance asset.
  fields("balanceConfig", balanceConfig);
  fields("starterPackageSpawnZone", starterPackageSpawnZone);
}

void ResourcePackagePointSpawnCondition::Visit(Fields& fields) {
  fields("type", type);
  fields("value", value);
  fields("score", score);
}

// Passes the vector whole, an empty one included.
void ResourcePackagePointsSpawnConditionsConfig::Visit(Fields& fields) { fields("spawnConditions", spawnConditions); }

void ResourcePackagePointsManagerConfig::Visit(Fields& fields) {
  fields("pointPrototype", pointPrototype);
  fields("defaultPointBalanceConfig", defaultPointBalanceConfig);
  fields("minimumDistanceFromUnits", minimumDistanceFromUnits);
  // The order of the vector matters, since checkpointIndex in the manager refers to positions in
  // it.
  fields("checkpoints", checkpoints);
  fields("points", points);
  fields("spawnConditions", spawnConditions);
  fields("startPointPrototype", startPointPrototype);
  fields("startPointBalanceConfig", startPointBalanceConfig);
  fields("starterPackData", starterPackData);
}

}  // namespace game::simulation
