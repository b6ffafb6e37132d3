// The running battle, for code that isn't part of its scene. It is a global service.
#pragma once

#include <optional>
#include <vector>

#include "platform/core/cancellation.h"
#include "platform/core/object.h"
#include "platform/lockstep/values.h"
#include "simulation/economy/capture_state.h"

namespace game::lockstep {
class Frame;
class Session;
}  // namespace game::lockstep
namespace game::simulation {
struct PlayerState;
}

namespace game::battle {

// What it hands out is good until the battle's next tick.
class ISimContext : public virtual Object {
 public:
  struct Data {
    const lockstep::Frame& frame;
    lockstep::PlayerRef localPlayer;
  };
  struct BattleGame {
    lockstep::Session& game;
    CancellationToken gameDestroyedToken;
  };

  virtual std::optional<Data> TryGetData() = 0;
  virtual const simulation::PlayerState* TryGetPlayerState() = 0;  // the local player's, or null
  virtual std::optional<BattleGame> TryGetBattleGame() = 0;        // only while the battle is being fought
  // Both are empty without a battle.
  virtual std::vector<lockstep::PlayerRef> GetAllPlayers() = 0;
  // The points that decide the battle, as that player's team names them.
  virtual std::vector<simulation::CapturePointId> GetAllStrategicPointIdsDependsOnPlayer(
      lockstep::PlayerRef player) = 0;
};

class SimContext final : public Implements<ISimContext> {
 public:
  SimContext();
  ~SimContext() override;

  std::optional<Data> TryGetData() override;
  const simulation::PlayerState* TryGetPlayerState() override;
  std::optional<BattleGame> TryGetBattleGame() override;
  std::vector<lockstep::PlayerRef> GetAllPlayers() override;
  std::vector<simulation::CapturePointId> GetAllStrategicPointIdsDependsOnPlayer(lockstep::PlayerRef player) override;

 private:
  void OnGameStart(lockstep::Session& game);
  void OnGameDestroyed(lockstep::Session& game);

  CancellationTokenSource _cancellationTokenSource;
  lockstep::Session* _game = nullptr;
};

}  // namespace game::battle
