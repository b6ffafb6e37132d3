// The places to which a bot sends its squads.
#pragma once

#include "simulation/model/engine.h"

namespace game::simulation {

struct CapturePointsOrderData;
struct SceneriesTroopsAllocationData;

struct CapturePointsManager {
  AssetRef<CapturePointsOrderData> pointsOrderData;
  FP updateRate;  // seconds
  FP updateRateTimer;
  ListRef<EntityRef> units;  // that are being sent
  DictionaryRef<std::int32_t, std::int32_t> dynamicWeights;
  Bool32 blockNonSceneryBehaviour;
  std::int32_t reserved = 0;
  void Visit(Fields& fields);
};

// Sceneries are known by their place in the configuration.
struct SceneryTroopsAllocation {
  AssetRef<SceneriesTroopsAllocationData> info;
  DictionaryRef<std::int32_t, Bool32> activeSceneries;
  DictionaryRef<std::int32_t, Bool32> completedSceneries;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
