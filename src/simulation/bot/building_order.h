// Building orders: the squads and buildings that a bot recruits and builds, and when.
#pragma once

#include "simulation/model/engine.h"

namespace game::simulation {

struct BuildingOrderData;
struct BuildingOrderVariantsConfig;

struct EntityBuildingManager {
  AssetRef<BuildingOrderVariantsConfig> buildingOrderVariants;
  AssetRef<BuildingOrderVariantsConfig> playerReplacingBuildingOrder;  // in place of a player who left
  AssetRef<BuildingOrderData> buildingOrderData;
  AssetRef<BuildingOrderData> debug_buildingOrder;  // the last one that was looked up
  DictionaryRef<std::int32_t, FP> buildingTimers;   // seconds until an entry counts again, by its place
  FP delay;                                         // of the whole order
  FP updateRate;                                    // seconds; 0 for 3
  FP updateRateTimer;
  std::int32_t currentVariantIndex = 0;
  Bool32 needIncreaseTier;
  Bool32 useVariants;
  std::int32_t reserved = 0;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
