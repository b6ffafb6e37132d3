// Reports to tutorials, quests and the lobby what may fulfil their conditions.
#pragma once

#include "simulation/model/engine.h"
#include "simulation/scenario/need_type.h"

namespace game::simulation {

struct CustomHit;

void SendNeedEvent(Frame& frame, NeedType needType, const SimNeedParam& param = {});

// To every player, how much his team has lost.
void SendTookVictoryPointsEvent(Frame& frame);
// For a hit by a squad that was applied; also when it did no damage.
void SendMadeDamageEvent(Frame& frame, const CustomHit& hit);

}  // namespace game::simulation
