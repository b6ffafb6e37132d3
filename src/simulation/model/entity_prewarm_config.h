// Views that are made before a scripted battle begins: of squads that no deck tells of.
#pragma once

#include <vector>

#include "simulation/model/engine.h"

namespace game::simulation {

struct EntityAssetPrewarmData {
  std::int32_t ViewCount = 0;  // of each of the views
  AssetRef<EntityViewAsset> SquadViewAssetId;
  std::vector<AssetRef<EntityViewAsset>> UnitViewGuids;
  void Visit(Fields& fields);
};

struct EntityPrewarmConfig : Asset {
  std::vector<EntityAssetPrewarmData> SquadPrototypes;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
