// Keeps an online battle alive across a lost connection: it stops the battle behind the reconnect window, and goes on
// from its own snapshot when the connector is back in the room. It is a battle service.
#pragma once

#include <memory>

#include "battle/online/online_game.h"
#include "battle/online/session_realtime_connector.h"
#include "simulation/flow/game_state.h"

namespace game {
struct UIExitReconnectEvent;
struct UIRetryReconnectEvent;
}  // namespace game
namespace game::simulation {
struct EventOnGameStateChanged;
struct EventOnPlayerDefeated;
struct EventOnPlayerSurrendered;
}  // namespace game::simulation

namespace game::online {

class RTSGameReconnectController final : public Implements<IBattleService> {
 public:
  RTSGameReconnectController(std::shared_ptr<SessionRealtimeConnector> connector, Ref<lockstep::SessionRunner> runner,
                             StartParameters parameters);

  // The launch has led to the battle. Until then it finds another one when this is lost, and later the lobby comes.
  void EndLaunch() { _isLaunched = true; }
  void StopGame();
  void UnInitialize();  // From now on it shows nothing and reacts to nothing. A battle that runs goes on.

 private:
  void OnConnectionStateChanged(ConnectionState state);
  void OnError(ErrorCode code);
  void OnRetry(const UIRetryReconnectEvent&);
  void OnExit(const UIExitReconnectEvent&);

  void OnGameStateChanged(const simulation::EventOnGameStateChanged& event);
  void OnPlayerDefeated(const simulation::EventOnPlayerDefeated&) { _connector->ForgetRoomInfo(); }
  void OnPlayerSurrendered(const simulation::EventOnPlayerSurrendered& event);

  void TryCacheGameState();
  Task<> RestartFromSnapshot();
  Task<> ReturnToMetaAfterReconnectFailed();
  void Finish();

  const std::shared_ptr<SessionRealtimeConnector> _connector;
  Ref<lockstep::SessionRunner> _activeRunner;
  StartParameters _parameters;
  std::int32_t _snapshotTick = 0;
  simulation::GameState _gameState = simulation::GameState::None;
  bool _isLaunched = false;
  CancellationTokenSource _restart;
  Subscription _onPause;
};

}  // namespace game::online
