// Configuration of supply packages.
#pragma once

#include "simulation/economy/resource_package.h"

namespace game::simulation {

enum class StarterPackageSpawnZone : std::int32_t { None, StartZone1, StartZone2 };
enum class SpawnConditionType : std::int32_t {
  None,
  VictoryPointsDelta,
  MatchSupplyDelta,
  TeamPointsDelta,
  CurrentSupplyDelta,
};

// Progress a second; 1 is enough.
struct ResourcePackagePointBalanceConfig : Asset {
  FP captureSpeed;
  FP invadeSpeed;
  FP recoverSpeed;
  void Visit(Fields& fields);
};

struct ResourcePackagePointSpawnCheckpointData {
  std::int32_t seconds = 0;
  std::int32_t tresholdScore = 0;  // with which a team gets the package in its own zone
  std::int32_t supply = 0;
  void Visit(Fields& fields);
};

struct ResourcePackagePointSpawnData {
  FPVector3 location;
  FP rotationY;  // degrees
  SpawnZone spawnZone = SpawnZone::NeutralZone;
  AssetRef<ResourcePackagePointBalanceConfig> balanceConfig;
  StarterPackageSpawnZone starterPackageSpawnZone = StarterPackageSpawnZone::None;
  void Visit(Fields& fields);
};

// Points for the team that is behind.
struct ResourcePackagePointSpawnCondition {
  SpawnConditionType type = SpawnConditionType::None;
  std::int32_t value = 0;  // by at least so much
  std::int32_t score = 0;
  void Visit(Fields& fields);
};

struct ResourcePackagePointsSpawnConditionsConfig : Asset {
  std::vector<ResourcePackagePointSpawnCondition> spawnConditions;
  void Visit(Fields& fields);
};

struct ResourcePackagePointsManagerConfig : Asset {
  AssetRef<EntityPrototype> pointPrototype;
  AssetRef<ResourcePackagePointBalanceConfig> defaultPointBalanceConfig;
  FP minimumDistanceFromUnits;
  std::vector<ResourcePackagePointSpawnCheckpointData> checkpoints;
  std::vector<ResourcePackagePointSpawnData> points;
  AssetRef<ResourcePackagePointsSpawnConditionsConfig> spawnConditions;

  // The packages that are there from the start
  AssetRef<EntityPrototype> startPointPrototype;
  AssetRef<ResourcePackagePointBalanceConfig> startPointBalanceConfig;
  ResourcePackagePointSpawnCheckpointData starterPackData;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
