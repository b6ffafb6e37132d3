// Packages of supply that appear on the map, and the squads that race for them.
#pragma once

#include "simulation/model/engine.h"

namespace game::simulation {

struct ResourcePackagePointBalanceConfig;
struct ResourcePackagePointsManagerConfig;

enum class ResourcePackagePointState : std::int32_t { Neutral, Capturing, Collected };
enum class SpawnZone : std::int32_t { NeutralZone, Zone1, Zone2 };

// Progress a second; 1 is enough.
struct CustomConquerParams {
  FP CaptureSpeed;
  FP InvadeSpeed;
  FP RecoverSpeed;
  void Visit(Fields& fields);
};

struct ResourcePackagePoint {
  AssetRef<ResourcePackagePointBalanceConfig> balanceConfig;
  CustomConquerParams customConquerParams;  // in place of the configuration, when they are used
  FP timer;                                 // progress
  ListRef<PlayerRef> conquerors;            // who stands there in this tick, once for each contact
  PlayerRef capturingPlayer;
  ResourcePackagePointState state = ResourcePackagePointState::Neutral;
  Bool32 useCustomConquerParams;
  std::int32_t rewardSupply = 0;
  std::int32_t rewardIndex = 0;  // the checkpoint that it came with; -1 at the start
  std::int32_t pointIndex = 0;   // its place
  SpawnZone zoneIndex = SpawnZone::NeutralZone;
  std::int32_t reserved = 0;
  void Visit(Fields& fields);
};

// Decides where and when packages appear.
struct ResourcePackagePointsManager {
  AssetRef<ResourcePackagePointsManagerConfig> config;
  ListRef<std::int32_t> neutralPoints;  // free places, by zone
  ListRef<std::int32_t> zone1Points;
  ListRef<std::int32_t> zone2Points;
  std::int32_t checkpointIndex = 0;  // the first one, then the one that was due last; -1 for none
  std::int32_t nextSpawnTimestampSeconds = 0;
  Bool32 cheatForceSpawn;
  std::int32_t reserved = 0;
  void Visit(Fields& fields);
};

// A place where scenarios put packages.
struct CustomResourcePackageSpawnPoint {
  AssetRef<EntityPrototype> pointRef;
  AssetRef<ResourcePackagePointBalanceConfig> balanceConfig;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
