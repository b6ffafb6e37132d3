// Statistics of damage and deaths, for the players and for the conditions of quests.
#pragma once

#include "simulation/weapons/custom_hit.h"

namespace game::simulation {

// For each entity that the hit took health from; the final damage is that entity's.
void WriteStatistic(Frame& frame, const CustomHit& hit);
// For each that died of it.
void WriteDeadStatistic(Frame& frame, const CustomHit& hit);
void SendCoverDestroyedNeedEvent(Frame& frame, const CustomHit& hit, EntityRef cover);

}  // namespace game::simulation
