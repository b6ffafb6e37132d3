// Buildings, and the sites where players build.
#pragma once

#include "simulation/buildings/construction_type.h"
#include "simulation/economy/capture_state.h"
#include "simulation/model/engine.h"

namespace game::simulation {

struct BuildingData;
struct ConstructionData;

struct Building {
  AssetRef<BuildingData> assetConf;
  FP buildingHealth;      // gained by construction so far
  FP buildingTimeLeft;    // seconds
  FP startHealthPercent;  // 1 is all of it
  Bool32 initial;         // was there from the start
  Bool32 isBuilt;
  Bool32 isUpgrading;
  std::int32_t reserved = 0;
  void Visit(Fields& fields);
};

// A headquarters that is destroyed, but stays.
struct BuildingDestroyed {};

// On a building that becomes another one.
struct BuildingReconstructionComponent {
  AssetRef<BuildingData> newBuildingDataRef;
  FP timeLeft;
  void Visit(Fields& fields);
};

// The buildings that a player may build, by the hash of the building's id.
struct BuildingConstructor {
  AssetRef<ConstructionData> constructionDataRef;
  DictionaryRef<std::int32_t, AssetRef<BuildingData>> availableBuildingData;
  void Prepare(Frame& frame);
  void Visit(Fields& fields);
};

struct ConstructionPoint {
  EntityRef construction;  // the building that stands there
  ConstructionTypeMask constructionsFilter = ConstructionTypeMask::None;
  CapturePointId capturePointId = CapturePointId::none;  // the point that it belongs to
  std::int32_t zoneRadius = 0;
  void Visit(Fields& fields);
};

// Seconds for which a building that was hit can't be called off.
struct ConstructionCancellationCooldown {
  FP cancellationCooldown;
  void Visit(Fields& fields);
};

struct ConstructionObstacle {
  FP radius;
  void Visit(Fields& fields);
};

struct ConstructionTask {
  AssetRef<EntityPrototype> buildingAsset;
  FP buildingTime;
  FP cost;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
