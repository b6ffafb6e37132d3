// Squads and the carriers that they ride in.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

// Reminds squads of the cover that they are to enter, which may have driven on.
class UnitEnterPositionCorrectionForCarriersSystem : public System, public IBattleStateSystem {
 public:
  void Update(Frame& frame) override;
};

// Keeps squads where their carrier is.
class UnitPositionCorrectionForCarriersSystem : public System, public IBattleStateSystem {
 public:
  void Update(Frame& frame) override;
};

}  // namespace game::simulation
