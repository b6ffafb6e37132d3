// Systems of bots' squads beside their orders.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

// Sends squads into houses where the enemy is much stronger, one at a time, and calls them back when he isn't any more.
class InCoverHouseBotSystem : public System, public IBattleStateSystem {
 public:
  void Update(Frame& frame) override;
};

// Saves infantry that has lost too much health. Each squad has its own idea of too much.
class BotRetreatSystem : public System {
 public:
  void Update(Frame& frame) override;
};

// Uses the general's skills.
class BotGeneralSkillsUsageSystem : public System {
 public:
  void Update(Frame& frame) override;
};

}  // namespace game::simulation
