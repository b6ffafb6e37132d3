/*
 * Holds two states that frame a battle. The loading state puts up its screen with the opponents,
 * runs the given loading action and passes on its result as the next instruction. The battle state
 * sets up its subscriptions in OnStart, then Execute waits on a completion source that one of
 * these fills, and OnStop undoes what OnStart has set up.
 */
#include "battle/session/root_battle_state.h"

#include "battle/contracts/battle_loading_screen.h"
#include "battle/session/session_context.h"
#include "battle/statistics/match_statistics_collector.h"
#include "meta/server/meta_server.h"
#include "platform/tasks/combine.h"
#include "ui/input/ui_input_actions.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/states/child_states.h"
#include "ui/windows/ui_input_controller.h"

namespace game::session {

RootBattleState::RootBattleState(std::shared_ptr<ILegacyStateSwitcherObserver> stateSwitcherObserver,
                                 std::shared_ptr<IProfileSnapshotCreator> profileSnapshotCreator,
                                 std::shared_ptr<statistics::IMatchStatisticsCollector> matchStatisticsCollector,
                                 std::shared_ptr<IUIInputActions> uiInputActions, std::shared_ptr<ChildStates> settings)
    : _stateSwitcherObserver(std::move(stateSwitcherObserver)),
      _profileSnapshotCreator(std::move(profileSnapshotCreator)),
      _matchStatisticsCollector(std::move(matchStatisticsCollector)),
      _uiInputActions(std::move(uiInputActions)),
      _settings(std::move(settings)) {}

Task<> RootBattleState::OnStart(EmptyPayloadType, ResourcesPtr, ChildrenPtr children, CancellationToken token) {
  // Linked to the state's own token, so the statistics and the settings end with either the
  // state's cancellation or OnStop.
  _running = CancellationTokenSource(token);
  _matchStatisticsCollector->StartCollectStatistics(_running.Token()).Forget();
  _profileSnapshotCreator->SnapshotBeforeBattle(*MetaServer::Profile());
  auto& requests = *_stateSwitcherObserver;
  for (auto* const wayOut : {&requests.OnGameOverStateRequested, &requests.OnLobbyStateRequested})
    _onRequests.push_back(wayOut->Subscribe([this](InstructionPtr instruction) {
      // Only the first call succeeds; a later request gets false back and changes nothing.
      return _stateMachineCompletionSource.TrySetResult(std::move(instruction));
    }));
  // The handler holds the children weakly, so that the subscription doesn't keep them alive. Once
  // they are gone, the request is turned down with false.
  _onRequests.push_back(
      requests.OnSettingsRequested.Subscribe([this, weak = std::weak_ptr(children)](InstructionPtr settings) {
        const auto above = weak.lock();
        if (above) _settings->Run(std::move(settings), above, _running.Token()).Forget();
        return above != nullptr;
      }));
  // Stays off during the battle; OnStop tries to turn it on again.
  _uiInputActions->Disable();
  return CompletedTask();
}

Task<InstructionPtr> RootBattleState::Execute(ResourcesPtr, ChildrenPtr, CancellationToken token) {
  // The source itself knows nothing of the token, so without this wrapper a cancelled state would
  // go on waiting for a request.
  return WithCancellation(_stateMachineCompletionSource.Task(), std::move(token));
}

Task<> RootBattleState::OnStop(CancellationToken) {
  // The handlers go first, so that no request can open the settings on a token that is about to be
  // cancelled.
  _onRequests.clear();
  _running.Cancel();
  TryEnableUIInputActions(*_uiInputActions);
  return CompletedTask();
}

Task<> RootBattleLoadingState::OnStart(RootBattleLoadingPayload payload, ResourcesPtr, ChildrenPtr, CancellationToken) {
  // Kept in a member, because Execute needs the loading action after this call has ended.
  _payload = std::move(payload);
  co_await _loadingScreen->Show(true);  // Its map exists only from then on.
  _loadingScreen->Setup(false, _payload.BattleMode, false, 0);
  _loadingScreen->EnableCancelButton(false);
  co_await _loadingScreen->ShowOpponents(_payload.SceneName, _payload.ProfileHolder->CachedBattleProfiles(),
                                         _payload.ProfileHolder->PlayerIndex(), _payload.BattleMode);
  // The old cover goes only after the opponents are shown, so the loading screen is already in
  // place beneath it.
  _payload.HideLoadingScreen->Dispose();
}

Task<InstructionPtr> RootBattleLoadingState::Execute(ResourcesPtr, ChildrenPtr, CancellationToken) {
  co_return co_await _payload.LoadBattleActionToExecute();
}

Task<> RootBattleLoadingState::OnStop(CancellationToken) { return _loadingScreen->Hide(true); }

}  // namespace game::session
