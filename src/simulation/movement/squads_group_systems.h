// Squads that move together.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/squads/signals.h"

namespace game::simulation {

// Brings groups together that go to the same place, and keeps them together when their leaders fall or leave.
class SquadsGroupSystem : public System, public IBattleStateSystem, public ISignalOnUnitDeath {
 public:
  void Update(Frame& frame) override;
  void OnUnitDeath(Frame& frame, EntityRef unitRef) override;
};

// Measures how long squads have stood still.
class SquadMovementIdlingTimeSystem : public System {
 public:
  void Update(Frame& frame) override;
};

}  // namespace game::simulation
