// Systems of the units' AI.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/economy/signals.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/squads/signals.h"

namespace game::simulation {

// Ages the tasks that bots give to squads, and ends those that are done.
class UnitAISystem : public System, public IBattleStateSystem, public ISignalOnCapturePointStatusChanged {
 public:
  void Update(Frame& frame) override;
  void OnCapturePointStatusChanged(Frame& frame, EntityRef entityRef) override;
};

// Sets up the behaviour of new units.
class PassiveAISystem : public System, public ISignalOnUnitCreated {
 public:
  void OnUnitCreated(Frame& frame, EntityRef e, bool predefinedPosition) override;
};

}  // namespace game::simulation
