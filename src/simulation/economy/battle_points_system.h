// Battle points: what generals' skills cost.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

class BattlePointsSystem : public System, public IBattleStateSystem {
 public:
  // The one way to give and take them. A player has 0 to 100.
  static void ChangeBattlePoints(Frame& frame, PlayerRef player, FP difference);
};

}  // namespace game::simulation
