// Turns what players bring into teams, avatars and economies.
//
// A player's avatar and economy are made when his data comes. Once all have come, they take their places: in the order
// of their economies each gets a place in his team, where the map has points for it, and what he begins with.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/flow/signals.h"
#include "simulation/model/engine.h"

namespace game::simulation {

class TeamInitSystem : public System, public ISignalOnPlayersInitialized {
 public:
  void OnInit(Frame& frame) override;
  void OnPlayersInitialized(Frame& frame) override;
};

class PlayerInitSystem : public System, public ISignalOnPlayerDataSet, public ISignalOnGameStateChanged {
 public:
  void OnInit(Frame& frame) override;
  void OnPlayerDataSet(Frame& frame, PlayerRef player) override;
  void OnGameStateChanged(Frame& frame, GameState gameState) override;
};

}  // namespace game::simulation
