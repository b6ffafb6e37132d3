#pragma once

#include <vector>

#include "platform/core/event.h"
#include "platform/scene/ref.h"
#include "platform/tasks/completion_source.h"
#include "platform/tasks/latest_load.h"
#include "ui/routes/lobby_states.h"

namespace protomodel::events {
struct InGameEvent;
}

namespace game {
class IFeatureControlSystem;
class IPlatformUtils;
class ISkillTutorialProvider;
class ILegacyStateSwitcherObserver;
class OpenGameHub;
}  // namespace game

namespace game::events {
class LeaderboardModelCreator;
class LeaderboardStatusChecker;
class LeaderboardStatusStorage;
}  // namespace game::events

namespace game::lobby {

class IRankedMatchStatusKeeper;
class MetaMainUIWindow;

// The main menu. It ends with the way to the screen that the player chooses, or to a popup that is due, and runs anew
// when that goes back. It is no WindowState, because its window outlives it and stays below the other screens.
class LobbyIdleState final : public Implements<ILobbyIdleState> {
 public:
  LobbyIdleState(std::shared_ptr<Resolver> resolver, std::shared_ptr<ILegacyStateSwitcherObserver> requests,
                 std::shared_ptr<IFeatureControlSystem> featureControl,
                 std::shared_ptr<IRankedMatchStatusKeeper> rankedStatus, std::shared_ptr<IPlatformUtils> platform,
                 std::shared_ptr<ISkillTutorialProvider> skillTutorial,
                 std::shared_ptr<events::LeaderboardModelCreator> leaderboardModels,
                 std::shared_ptr<events::LeaderboardStatusStorage> leaderboardStatuses,
                 std::shared_ptr<events::LeaderboardStatusChecker> leaderboards, std::shared_ptr<OpenGameHub> gameHub);

  Task<> OnStart(EmptyPayloadType, ResourcesPtr resources, ChildrenPtr children, CancellationToken token) override;
  Task<InstructionPtr> Execute(ResourcesPtr resources, ChildrenPtr children, CancellationToken token) override;
  Task<> OnStop(CancellationToken token) override;

 private:
  void ListenToRequests();
  void ListenToWindow();
  void ListenToHeader();
  void ShowLeaderboards();
  Task<> HideWhenOver(std::shared_ptr<const protomodel::events::InGameEvent> season);
  // Lets a click lead to the state.
  template <class TState>
  void Route(Event<>& click, typename TState::Payload payload = {});
  bool Leave(InstructionPtr instruction) { return _stateResult.TrySetResult(std::move(instruction)); }
  void OnBattleClick();
  void AskToCloseGame();
  // One popup at a time, which goes with the menu.
  template <class TController>
  void ShowPopup(typename TController::Payload payload);
  bool HasPopup() const { return _popup && !_popup.IsDone(); }

  const std::shared_ptr<Resolver> _resolver;
  const std::shared_ptr<ILegacyStateSwitcherObserver> _requests;
  const std::shared_ptr<IFeatureControlSystem> _featureControl;
  const std::shared_ptr<IRankedMatchStatusKeeper> _rankedStatus;
  const std::shared_ptr<IPlatformUtils> _platform;
  const std::shared_ptr<ISkillTutorialProvider> _skillTutorial;
  const std::shared_ptr<events::LeaderboardModelCreator> _leaderboardModels;
  const std::shared_ptr<events::LeaderboardStatusStorage> _leaderboardStatuses;
  const std::shared_ptr<events::LeaderboardStatusChecker> _leaderboards;
  const std::shared_ptr<OpenGameHub> _gameHub;
  TaskCompletionSource<InstructionPtr> _stateResult;
  Ref<MetaMainUIWindow> _window;  // null once a battle that is being loaded has taken all windows away
  std::weak_ptr<IControllerChildren> _children;
  Task<InstructionPtr> _popup;
  CancellationToken _untilLeft;
  LatestLoad _season;  // whose end is waited for
  std::vector<Subscription> _subscriptions;
};

}  // namespace game::lobby
