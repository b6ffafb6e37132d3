// The system that decides when bots play.
#pragma once

#include "simulation/flow/battle_state_system.h"
#include "simulation/flow/signals.h"

namespace game::simulation {

// In place of players who are gone, until they come back, and from the start where the setup says so.
class BotActivationSystem : public System,
                            public IBattleStateSystem,
                            public ISignalOnGameStateChanged,
                            public ISignalOnPlayerConnected,
                            public ISignalOnPlayerDisconnected,
                            public ISignalActivateBotOnPlayerSurrender {
 public:
  void Update(Frame& frame) override;
  void OnGameStateChanged(Frame& frame, GameState gameState) override;
  void OnPlayerConnected(Frame& frame, PlayerRef player) override;
  void OnPlayerDisconnected(Frame& frame, PlayerRef player) override;
  void ActivateBotOnPlayerSurrender(Frame& frame, PlayerRef player) override;
};

}  // namespace game::simulation
