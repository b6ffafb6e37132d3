/*
 * Carries a running online battle over a lost connection. While the battle runs, snapshots are
 * taken on pause events and on disconnecting. When the connector is back in the room, a new runner
 * starts from the last snapshot. If that can't work, or the player gives up, the battle is
 * unloaded and the lobby comes back. The connector's states and errors, the reconnect window's
 * buttons and the simulation's events drive all this, until UnInitialize ends the subscriptions.
 */
#include "battle/online/rts_game_reconnect_controller.h"

#include "battle/contracts/battle_input.h"
#include "battle/contracts/battle_loading_screen.h"
#include "battle/contracts/battle_mode_provider.h"
#include "battle/session/battle_unload_tools.h"
#include "framework/locators/find_service.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/services/application_lifecycle_notifier.h"
#include "platform/core/call_safely.h"
#include "platform/tasks/frame_loop.h"
#include "simulation/flow/events.h"
#include "telemetry/analytics/battle_analytics.h"
#include "ui/popups/reconnect_widget.h"
#include "ui/popups/something_went_wrong.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/windows/ui_service.h"

namespace game::online {
namespace {

using lockstep::SessionRunner;
using simulation::GameState;
using Mode = UIReconnectWidget::Mode;
using Self = RTSGameReconnectController;

const LoggerOf<RTSGameReconnectController> s_log;

}  // namespace

// What is subscribed here has to be ended in UnInitialize, as the handlers are bound to this
// object.
RTSGameReconnectController::RTSGameReconnectController(std::shared_ptr<SessionRealtimeConnector> connector,
                                                       Ref<SessionRunner> runner, StartParameters parameters)
    : _connector(std::move(connector)), _activeRunner(runner), _parameters(std::move(parameters)) {
  UIService::Subscribe<UIRetryReconnectEvent>(this, &Self::OnRetry);
  UIService::Subscribe<UIExitReconnectEvent>(this, &Self::OnExit);
  const auto& events = SessionRunner::Events();
  events->Subscribe(this, &Self::OnGameStateChanged);
  events->Subscribe(this, &Self::OnPlayerDefeated);
  events->Subscribe(this, &Self::OnPlayerSurrendered);
  _connector->ConnectionStateChanged.Subscribe(this, &Self::OnConnectionStateChanged);
  _connector->Error.Subscribe(this, &Self::OnError);
  // The flag is ignored, so a snapshot is tried whichever value the event carries.
  _onPause = GlobalServices::Get<IApplicationLifecycleNotifier>()->ApplicationPauses().Subscribe(
      [this](bool) { TryCacheGameState(); });
}

// Lets go of the runner without shutting it down. Where the simulation has to end too, StopGame
// must come first, since it finds no runner afterwards.
void RTSGameReconnectController::UnInitialize() {
  UIService::UnsubscribeListener(this);
  const auto& events = SessionRunner::Events();
  events->Unsubscribe(this, &Self::OnGameStateChanged);
  events->Unsubscribe(this, &Self::OnPlayerDefeated);
  events->Unsubscribe(this, &Self::OnPlayerSurrendered);
  _connector->ConnectionStateChanged.Unsubscribe(this, &Self::OnConnectionStateChanged);
  _connector->Error.Unsubscribe(this, &Self::OnError);
  _onPause.End();
  _restart.Cancel();
  _activeRunner = nullptr;
  UIReconnectWidget::Hide();
}

void RTSGameReconnectController::StopGame() {
  _restart.Cancel();
  // The member is emptied before the shutdown, so a further call, even one made during it, finds
  // nothing to stop.
  const auto runner = std::exchange(_activeRunner, nullptr);
  if (!runner) return;
  // Has to happen while the runner is still up.
  if (const auto input = FindService<battle::IBattleInput>()) input->KeepSquads();
  runner->Shutdown();
}

void RTSGameReconnectController::OnConnectionStateChanged(ConnectionState state) {
  switch (state) {
    case ConnectionState::Disconnected:
      UIReconnectWidget::Show(Mode::Disconnected);
      ++BattleAnalytics::BattleStats().playerDisconnectCount;
      // The snapshot has to come before StopGame, because it needs a running runner. In the other
      // order the battle could continue only from an older state.
      TryCacheGameState();
      return StopGame();
    case ConnectionState::Reconnecting: return UIReconnectWidget::Show(Mode::Reconnection);
    case ConnectionState::InRoom:
      // Without a snapshot there is nothing to continue from, so the connection is given up.
      return _parameters.snapshot.empty() ? _connector->Disconnect() : RestartFromSnapshot().Forget();
    case ConnectionState::Connected: return;
  }
}

// An unknown error ends the battle at once. For any other code the player chooses between a new
// attempt and leaving.
void RTSGameReconnectController::OnError(ErrorCode code) {
  s_log.Information("OnError: {0}", code);
  if (code == ErrorCode::Unknown)
    ReturnToMetaAfterReconnectFailed().Forget();
  else
    UIReconnectWidget::Show(Mode::TryAgainOrExit);
}

void RTSGameReconnectController::OnRetry(const UIRetryReconnectEvent&) {
  UIReconnectWidget::Show(Mode::Reconnection);
  _connector->Reconnect();
}

void RTSGameReconnectController::OnExit(const UIExitReconnectEvent&) { ReturnToMetaAfterReconnectFailed().Forget(); }

void RTSGameReconnectController::OnGameStateChanged(const simulation::EventOnGameStateChanged& event) {
  _gameState = event.gameState;
  // From here on a lost connection no longer matters to the battle, so nothing is left to
  // reconnect.
  if (_gameState == GameState::Ending) Finish();
}

void RTSGameReconnectController::OnPlayerSurrendered(const simulation::EventOnPlayerSurrendered& event) {
  // Only the first local player's surrender ends the watch. When somebody else gives up, the
  // battle still needs its connection.
  if (event.player == event.session->LocalPlayers().front()) Finish();
}

// Used when the battle is over for this player. Unlike the way out after a failed reconnect, it
// also forgets the room.
void RTSGameReconnectController::Finish() {
  _connector->ForgetRoomInfo();
  _connector->DeinitConnector();
  UnInitialize();
}

// An older snapshot stays where a new one can't be taken.
void RTSGameReconnectController::TryCacheGameState() {
  // The comparison relies on the order of the states: those before Ready have to have smaller
  // values.
  if (!_activeRunner || !_activeRunner->IsRunning() || _gameState < GameState::Ready) return;
  const auto& game = _activeRunner->Game();
  const auto tick = game.VerifiedFrame().Number();
  // Events that follow each other at the same verified frame would only repeat the snapshot, for
  // example two pause events while the simulation stands still.
  if (tick == _snapshotTick) return;
  CallSafely([&] {
    _parameters.snapshot = game.Snapshot();
    // Set only after the snapshot has been stored. If taking it throws, the old pair of snapshot
    // and tick stays, and the next call tries again.
    _snapshotTick = tick;
    s_log.Information("TryCacheGameState.success");
  });
}

// The battle's start hides the window.
Task<> RTSGameReconnectController::RestartFromSnapshot() {
  // StopGame cancels the current _restart, so the new source must be made after it. It also ends
  // an earlier restart that is still waiting, so that two of them can't both start a runner.
  StopGame();
  _restart = CancellationTokenSource(BattleServices::GetBattleCancellationToken());
  const auto source = _connector->RelayClient()->JoinBattle(_parameters.start);
  co_await WaitUntil([&source] { return source->HasStarted(); }, _restart.Token());
  s_log.Information("Restarting from snapshot");
  // From now on snapshots and StopGame apply to the new runner. The parameters keep the old
  // snapshot until a newer one replaces it.
  _activeRunner = StartOnlineRunner(source, _parameters);
}

// The runner is shut down first, while the pointer is still there. UnInitialize then ends the
// subscriptions, so that closing the connector can't call back into this controller.
Task<> RTSGameReconnectController::ReturnToMetaAfterReconnectFailed() {
  StopGame();
  UnInitialize();
  _connector->DeinitConnector();
  if (!_isLaunched) co_return;  // The launch falls back to bots.

  s_log.Error("ReturnToMetaAfterReconnectFailed");
  GlobalServices::Get<battle::IBattleLoadingScreen>()->Hide(true).Forget();
  // The unload closes all windows, so the popup comes after it.
  co_await session::BattleUnloadTools::UnloadBattleAndLoadMeta(
      BattleServices::Get<battle::IBattleModeProvider>()->CurrentMapName, nullptr);
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToLobby();
  const SomethingWentWrongPayload apology(SomethingWentWrongSeverity::GameplayDisconnect);
  co_await RunSomethingWentWrong(apology.AboveLoadingScreen());
}

}  // namespace game::online
