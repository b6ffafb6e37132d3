// The application's states around a battle.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "battle/content/battle_mode.h"
#include "platform/tasks/completion_source.h"
#include "ui/routes/battle_states.h"

namespace game {
class ChildStates;
class ILegacyStateSwitcherObserver;
class IUIInputActions;
}  // namespace game
namespace game::battle {
class BattleProfileHolder;
class IBattleLoadingScreen;
}  // namespace game::battle
namespace game::statistics {
class IMatchStatisticsCollector;
}

namespace game::session {

class IProfileSnapshotCreator;

// Lasts until the game-over screen or the lobby is requested. The first request counts. The settings run on top of
// it.
class RootBattleState final : public Implements<IRootBattleState> {
 public:
  RootBattleState(std::shared_ptr<ILegacyStateSwitcherObserver> stateSwitcherObserver,
                  std::shared_ptr<IProfileSnapshotCreator> profileSnapshotCreator,
                  std::shared_ptr<statistics::IMatchStatisticsCollector> matchStatisticsCollector,
                  std::shared_ptr<IUIInputActions> uiInputActions, std::shared_ptr<ChildStates> settings);

  Task<> OnStart(EmptyPayloadType, ResourcesPtr, ChildrenPtr, CancellationToken token) override;
  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr, CancellationToken token) override;
  Task<> OnStop(CancellationToken) override;

 private:
  const std::shared_ptr<ILegacyStateSwitcherObserver> _stateSwitcherObserver;
  const std::shared_ptr<IProfileSnapshotCreator> _profileSnapshotCreator;
  const std::shared_ptr<statistics::IMatchStatisticsCollector> _matchStatisticsCollector;
  const std::shared_ptr<IUIInputActions> _uiInputActions;
  const std::shared_ptr<ChildStates> _settings;
  std::vector<Subscription> _onRequests;
  TaskCompletionSource<InstructionPtr> _stateMachineCompletionSource;
  CancellationTokenSource _running;
};

struct RootBattleLoadingPayload {
  battle::BattleMode BattleMode{};
  std::string SceneName;
  std::shared_ptr<battle::BattleProfileHolder> ProfileHolder;
  std::function<Task<InstructionPtr>()> LoadBattleActionToExecute;  // its result is the state's
  std::shared_ptr<IDisposable> HideLoadingScreen;                   // hides what covered the way here
};

// Custom matches pass through it: it shows the opponents, then loads the battle.
class RootBattleLoadingState final : public Implements<IStateController<RootBattleLoadingPayload>> {
 public:
  explicit RootBattleLoadingState(std::shared_ptr<battle::IBattleLoadingScreen> loadingScreen)
      : _loadingScreen(std::move(loadingScreen)) {}

  Task<> OnStart(RootBattleLoadingPayload payload, ResourcesPtr, ChildrenPtr, CancellationToken) override;
  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr, CancellationToken) override;
  Task<> OnStop(CancellationToken) override;

 private:
  const std::shared_ptr<battle::IBattleLoadingScreen> _loadingScreen;
  RootBattleLoadingPayload _payload;
};

}  // namespace game::session
