// Configuration of buildings.
#pragma once

#include "simulation/buildings/construction_type.h"
#include "simulation/model/values.h"
#include "simulation/weapons/turret.h"

namespace game::simulation {

struct DamageableData;
struct TargetPriorityData;
struct ViewRangeData;

struct BuildingData : Asset {
  MetaConnector id;  // by which commands name it
  ConstructionType buildingType = ConstructionType::None;
  FP vicinityRadius;
  AssetRef<EntityPrototype> prototype;
  std::int32_t cost = 0;

  // In seconds; the share is that of its health with which its construction begins.
  virtual FP GetBuildingTime() const { return 0; }
  virtual FP GetStartHealthPercent() const { return 1; }
  virtual FP GetReconstructionTime() const { return 0; }
  // Gives a finished building what the data names beside its prototype.
  virtual void ApplyBuildingDataDependencies(Frame&, EntityRef) const {}

  void Visit(Fields& fields);
};

struct CommandCenterBuildingData : BuildingData {};

struct CommonBuildingData : BuildingData {
  FP buildingTime;
  FP startHealthPercent = FP::FromRaw(655);  // 0.01, when its construction begins
  FP reconstructionTime;

  FP GetBuildingTime() const override { return buildingTime; }
  FP GetStartHealthPercent() const override { return startHealthPercent; }
  FP GetReconstructionTime() const override { return reconstructionTime; }

  void Visit(Fields& fields);
};

// A building that shoots; without weapons it shoots no more. Without data for its health it keeps the prototype's.
struct ArmedBuildingData : CommonBuildingData {
  AssetRef<DamageableData> damageableData;
  std::vector<TurretSpawn> weaponsSpawns;
  AssetRef<TargetPriorityData> attackPriority;

  void ApplyBuildingDataDependencies(Frame& frame, EntityRef building) const override;
  void Visit(Fields& fields);
};

struct PillboxBuildingData : ArmedBuildingData {
  AssetRef<ViewRangeData> viewRangeDataRef;  // without one it sees as before

  void ApplyBuildingDataDependencies(Frame& frame, EntityRef building) const override;
  void Visit(Fields& fields);
};

struct WatchtowerBuildingData : ArmedBuildingData {
  AssetRef<ViewRangeData> viewRangeData;  // without one it sees nothing

  void ApplyBuildingDataDependencies(Frame& frame, EntityRef building) const override;
  void Visit(Fields& fields);
};

// The buildings that a player may build, and the price of a better economy.
struct ConstructionData : Asset {
  struct TierLevelInfo {
    FP priceTime;  // seconds that the upgrade takes
    // The price goes from the first to the last one in steps of time.
    std::int32_t startPrice = 0;
    std::int32_t endPrice = 0;
    std::int32_t startTime = 0;
    std::int32_t stepTime = 0;
    std::int32_t numberOfSteps = 0;

    std::int32_t GetPrice(const Frame& frame) const;  // now
    std::int32_t GetPrice(std::int32_t playTimeSec) const;
    std::int32_t CurrentStep(std::int32_t playTimeSec) const;
    void Visit(Fields& fields);
  };
  struct HeadquartersInfo {
    AssetRef<BuildingData> headquartersRef;
    AssetRef<BuildingData> hqPillboxRef;
    void Visit(Fields& fields);
  };
  std::vector<TierLevelInfo> tiers;  // the first one leads to tier 2
  HeadquartersInfo headquartersInfo;
  std::vector<AssetRef<BuildingData>> availableBuildings;
  FP constructionCancellationCooldownSeconds;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
