// Skills that take their time.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/model/engine.h"
#include "simulation/squads/signals.h"

namespace game::simulation {

// Brings in what skills have announced, unless the squad retreats before.
class DelayedSpawnSkillProcessingSystem : public System, public ISignalOnSquadRetreat {
 public:
  void Update(Frame& frame) override;
  void OnSquadRetreat(Frame& frame, EntityRef squadRef) override;
};

// Deals the strikes of active skills: one in each period, counted from the start of the battle.
class RocketAttackSkillSystem : public System {
 public:
  void Update(Frame& frame) override;
};

class SquadSkillsCooldownSystem : public System, public IBattleStateSystem {
 public:
  void Update(Frame& frame) override;
};

}  // namespace game::simulation
