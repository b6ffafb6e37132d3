// Ties the running battle to the application: it seats this device's players when the battle starts, and leads to the
// game-over screen when it is decided.
#pragma once

#include <chrono>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "battle/contracts/rts_game.h"
#include "platform/scene/component.h"
#include "platform/tasks/task.h"
#include "simulation/flow/game_state.h"
#include "telemetry/analytics/battle_statistics_tracker.h"

namespace game {
struct EndFightConfig;
}  // namespace game
namespace game::simulation {
struct EventOnPlayerDefeated;
struct EventOnPlayerSurrendered;
}  // namespace game::simulation

namespace game::session {

// A battle service of online battles.
class IRoomPlayers : public Implements<IBattleService> {
 public:
  // Whether that player has a seat of his own, also when his line has broken since. Bots have the others.
  virtual bool HasSeat(const std::string& userId) const = 0;
};

class RTSGame final : public Component, public Implements<battle::IRTSGame> {
 public:
  lockstep::PlayerRef Player() const override { return _player; }
  lockstep::Session* SimGame() const override { return _simGame; }
  bool IsRunning() const override;

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnDestroy() override;

 private:
  void OnGameStart(lockstep::Session& game);
  void OnGameDestroyed(lockstep::Session& game);
  void OnTick(lockstep::Session& game);
  void SendPlayerData(lockstep::Session& game);

  void OnPlayerDefeated(const simulation::EventOnPlayerDefeated& event);
  void OnPlayerSurrendered(const simulation::EventOnPlayerSurrendered& event);
  Task<> ProcessDefeat(simulation::DefeatReason reason, std::uint8_t teamIdx, bool goesOn);
  Task<> ShowEnd(simulation::DefeatReason reason, std::uint8_t teamIdx);

  Ref<EndFightConfig> _endFightConfig;
  std::optional<BattleStatisticsTracker> _statisticsTracker;
  lockstep::PlayerRef _player;
  lockstep::Session* _simGame = nullptr;
  std::chrono::nanoseconds _lastTickTime{};  // in real time since start-up
  bool _isReady = false;                     // from the sending of the players' data to the first defeat
};

}  // namespace game::session
