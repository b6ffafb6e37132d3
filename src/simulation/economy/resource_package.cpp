/*
 * Names the members of the supply package components for a visitor, so that generic code can walk
 * them without knowing the types. Each Visit is independent and keeps no state of its own; the
 * order of its calls is the order in which the visitor meets the members.
 */
#include "simulation/economy/resource_package.h"

#include "platform/core/fields.h"

namespace game::simulation {

void CustomConquerParams::Visit(Fields& fields) {
  fields("CaptureSpeed", CaptureSpeed);
  fields("InvadeSpeed", InvadeSpeed);
  fields("RecoverSpeed", RecoverSpeed);
}

void ResourcePackagePoint::Visit(Fields& fields) {
  fields("balanceConfig", balanceConfig);
  // One field for the visitor; the three speeds inside come from CustomConquerParams::Visit.
  fields("customConquerParams", customConquerParams);
  fields("timer", timer);
  fields("conquerors", conquerors);
  fields("capturingPlayer", capturingPlayer);
  fields("state", state);
  fields("useCustomConquerParams", useCustomConquerParams);
  fields("rewardSupply", rewardSupply);
  fields("rewardIndex", rewardIndex);
  fields("pointIndex", pointIndex);
  // The list ends here on purpose of the struct's last member, reserved, which is not passed.
  fields("zoneIndex", zoneIndex);
}

void ResourcePackagePointsManager::Visit(Fields& fields) {
  fields("config", config);
  fields("neutralPoints", neutralPoints);
  fields("zone1Points", zone1Points);
  fields("zone2Points", zone2Points);
  fields("checkpointIndex", checkpointIndex);
  fields("nextSpawnTimestampSeconds", nextSpawnTimestampSeconds);
  fields("cheatForceSpawn", cheatForceSpawn);
}

void CustomResourcePackageSpawnPoint::Visit(Fields& fields) {
  fields("pointRef", pointRef);
  fields("balanceConfig", balanceConfig);
}

}  // namespace game::simulation
