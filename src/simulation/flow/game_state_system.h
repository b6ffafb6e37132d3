// The course of a battle: Init until a player's data comes, Ready until all have come, then Battle, Ending and Stopped.
//
// Raise ISignalOnGameStateChanged to change the state.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/flow/signals.h"
#include "simulation/model/markers.h"

namespace game::simulation {

class GameStateSystem : public System, public ISignalOnPlayerDataSet, public ISignalOnGameStateChanged {
 public:
  void OnInit(Frame& frame) override;
  void Update(Frame& frame) override;
  void OnPlayerDataSet(Frame& frame, PlayerRef player) override;
  void OnGameStateChanged(Frame& frame, GameState gameState) override;
};

// The battle's clock.
class BattleTimeSystem : public System, public IBattleStateSystem {
 public:
  void Update(Frame& frame) override;
};

// A team that has lost all the buildings that it must keep has lost the battle.
class DefeatIfLostSystem : public System, public IBattleStateSystem {
 public:
  void Update(Frame& frame) override;
};

// Disbands squads whose time has run out.
class AutoDestructableProcessingSystem : public System, public IBattleStateSystem, public IOnAdded<AutoDestructable> {
 public:
  void Update(Frame& frame) override;
  void OnAdded(Frame& frame, EntityRef entity, AutoDestructable& component) override;
};

}  // namespace game::simulation
