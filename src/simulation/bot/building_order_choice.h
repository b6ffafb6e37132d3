// The choice of a card or building for an entry of a bot's order.
#pragma once

#include "simulation/bot/building_order_data.h"

namespace game::simulation {

struct EntityBuildingManager;

// The number of a squad's prototype or of a building's data; 0 for nothing. Where nothing is as the entry wants it, any
// infantry serves; where only the tier is missing, the bot remembers that.
std::uint64_t GetEntityByParameters(Frame& frame, PlayerRef player, const BuildingOrderData::BuildingOrderInfo& info,
                                    EntityBuildingManager& manager);

}  // namespace game::simulation
