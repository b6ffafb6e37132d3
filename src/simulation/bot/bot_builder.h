// The builder of bots, which recruits their squads and finds places for their buildings.
#pragma once

#include "simulation/bot/building_order_data.h"

namespace game::simulation {

struct BuildResult {
  bool success = false;
  bool interruptIteration = false;  // the rest of the order waits
};

// Does what an entry of the bot's order asks for, with the prototype or building that was chosen for it. Nothing when
// the player has enough of it; what he can't pay is saved up for.
BuildResult TryBuildEntityByAssetRef(Frame& frame, EntityRef bot, const BuildingOrderData& order,
                                     std::int32_t entryIndex, std::uint64_t asset);

}  // namespace game::simulation
