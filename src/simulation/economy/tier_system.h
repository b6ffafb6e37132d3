// The steps of the economy. Each one brings more supply and room for squads.
#pragma once

#include <optional>

#include "platform/lockstep/system.h"
#include "simulation/buildings/building_data.h"
#include "simulation/economy/economy_data.h"
#include "simulation/flow/battle_state_system.h"

namespace game::simulation {

// Ends the upgrades that are due.
class TierSystem : public System, public IBattleStateSystem {
 public:
  void Update(Frame& frame) override;
};

// The upgrade to the player's next tier; null at the highest one.
const ConstructionData::TierLevelInfo* TryGetNextTier(const Frame& frame, PlayerRef player);
std::optional<std::int32_t> TryGetNextTierPrice(const Frame& frame, PlayerRef player);

// The highest tier that the player can reach; 0 and an empty one before his data has come.
std::int32_t GetMaxTier(const Frame& frame, PlayerRef player);
TierData::TierInfo GetMaxTierInfo(const Frame& frame, PlayerRef player);

}  // namespace game::simulation
