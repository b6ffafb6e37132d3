// The settings in which the battle modes differ.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "battle/content/battle_mode.h"
#include "battle/content/nation_containers.h"
#include "simulation/model/runtime_config.h"

namespace game {
class IFeatureFlags;
}

namespace game::battle {

struct BattleModeConfig : lockstep::Asset {
  struct ResourcePackagePointBalanceConfigEntry {
    std::string mapName;  // the map's scene
    lockstep::AssetRef<simulation::ResourcePackagePointsManagerConfig> configRef;
    void Visit(Fields& fields);
  };

  std::vector<ResourcePackagePointBalanceConfigEntry> ResourcePackagePointBalanceConfigs;
  battle::ConstructionDataContainer ConstructionDataContainer;
  lockstep::AssetRef<simulation::VictoryPointData> VictoryPointDataRef;
  lockstep::AssetRef<simulation::BattlePointsData> BattlePointsDataRef;
  battle::TierDataContainer TierDataContainer;
  lockstep::AssetRef<simulation::InitialPlayerState> InitialPlayerStateRef;
  float BattleConnectionWaitingPeriod = 1;  // seconds
  float BattleConnectionMaxWaitingSeconds = 25;

  // The last entry of that map; an empty reference where it has none.
  lockstep::AssetRef<simulation::ResourcePackagePointsManagerConfig> GetResourcePackagePointsManagerConfigRef(
      std::string_view mapName) const;
  void Visit(Fields& fields);
};

class BattleModeConfigContainer {
 public:
  struct Entry {
    std::vector<BattleMode> modes;
    BattleModeConfig config;
    void Visit(Fields& fields);
  };

  // The settings of the last entry that lists the mode, or null. A feature flag gives ranked matches other ones.
  const BattleModeConfig* GetConfig(BattleMode mode, IFeatureFlags* featureFlags = nullptr) const;
  void Visit(Fields& fields);

 private:
  std::vector<Entry> _entries;
  std::optional<BattleModeConfig> _rankedExperimentConfig;
};

}  // namespace game::battle
