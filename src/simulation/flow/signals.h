// Signals between systems about the battle's course.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/flow/game_state.h"
#include "simulation/model/engine.h"

namespace game::simulation {

// Raised after a change of the state, and by systems that want to change it.
struct ISignalOnGameStateChanged : ISignal {
  virtual void OnGameStateChanged(Frame& frame, GameState gameState) = 0;
};

struct ISignalOnPlayersInitialized : ISignal {
  virtual void OnPlayersInitialized(Frame& frame) = 0;
};

struct ISignalActivateBotOnPlayerSurrender : ISignal {
  virtual void ActivateBotOnPlayerSurrender(Frame& frame, PlayerRef player) = 0;
};

}  // namespace game::simulation
