// Systems by which teams lose victory points. A battle uses one of the two.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

// Takes points over time, and from the team that holds less of the map.
class VictoryPointsSystem : public System, public IBattleStateSystem {
 public:
  void Update(Frame& frame) override;
};

// Takes points for each capture point that the others hold, and over time from the team that holds the fewest.
class VPDeductingPerPointSystem : public System, public IBattleStateSystem {
 public:
  void Update(Frame& frame) override;
};

}  // namespace game::simulation
