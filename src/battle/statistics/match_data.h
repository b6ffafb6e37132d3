// A decided battle, as the game-over screen shows it and reports it to the backend.
#pragma once

#include <map>
#include <optional>
#include <vector>

#include "protomodel/requests/requests.proto.h"
#include "simulation/economy/capture_state.h"
#include "simulation/flow/game_state.h"
#include "simulation/flow/player_statistics.h"
#include "simulation/model/runtime_player.h"

namespace game {

struct MatchData {
  struct WrappedPlayerData {
    lockstep::PlayerRef player;
    simulation::RuntimePlayer playerData;
    // Its dictionaries lie in the battle's frame: they can be resolved until the battle is unloaded.
    simulation::PlayerStatistics playerStatistics;
    bool hasLeft = false;  // A bot has taken his place.
  };

  protomodel::requests::MatchStatistics matchStatistics;  // the local player's report
  // The report names strategy points as the player's team does, the screen for all as the first team does.
  std::map<simulation::CapturePointId, simulation::CapturePointId> shownStrategyPoints;
  protomodel::requests::MatchState matchState;
  simulation::DefeatReason reason = simulation::DefeatReason::None;
  bool isDefeat = false;
  bool goesOn = false;  // The player has given up, and his ally still fights.
  double time = 0;      // simulated seconds
  std::vector<WrappedPlayerData> playerTeamData;
  std::vector<WrappedPlayerData> enemyTeamData;
  bool isEnemyBot = false;  // whether the battle ran on this device alone
  std::optional<std::int32_t> enemyVictoryPoints;
};

}  // namespace game
