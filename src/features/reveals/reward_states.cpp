/*
 * Runs a reward reveal from opening its window to choosing what follows. OnStart fills the screen
 * data with callbacks and gives it to the window of the derived state, while Execute waits for
 * _stateResult. The window's onClose leads to OnClose, which sets that result. Reveals of new
 * units and skins run as children through RunChild, and OnStop cancels them before it closes the
 * view.
 */
#include "features/reveals/reward_states.h"

#include "features/reveals/mastery_onboarding.h"
#include "features/reveals/reward_windows.h"
#include "meta/server/player_team.h"
#include "platform/tasks/combine.h"
#include "ui/routes/jokers.h"
#include "ui/states/child_states.h"
#include "ui/windows/ui_service.h"

namespace game::reveals {

RewardStateBase::RewardStateBase(std::shared_ptr<Resolver> resolver, std::shared_ptr<ChildStates> childStates,
                                 std::shared_ptr<IFeatureControlSystem> featureControlSystem,
                                 std::shared_ptr<MasteryOnboardingController> masteryOnboardingController,
                                 std::shared_ptr<PlayerTeam> team)
    : _resolver(std::move(resolver)),
      _childStates(std::move(childStates)),
      _featureControlSystem(std::move(featureControlSystem)),
      _masteryOnboardingController(std::move(masteryOnboardingController)),
      _team(std::move(team)) {}

Task<> RewardStateBase::OnStart(RewardStatePayload payload, ResourcesPtr /*resources*/, ChildrenPtr children,
                                CancellationToken token) {
  _controllerChildren = std::move(children);
  _untilStop = CancellationTokenSource(token);
  Connect(payload.Data);
  // Must come before the next line, which moves the data away.
  _masteryOnboardingController->CheckMasteryInItems(payload.Data.items);
  return InitView(std::move(payload.Data));
}

void RewardStateBase::Connect(RewardScreenData& data) {
  const std::weak_ptr<RewardStateBase> weak = SharedOf(this);
  data.onClose = [weak] {
    if (const auto self = weak.lock()) self->OnClose();
  };
  // Closing is refused while a child reveal runs above this state. Once the state is gone, nothing
  // holds the window back.
  data.isPossibleToClose = [weak] {
    const auto self = weak.lock();
    return !self || !self->_childStates->IsRunning();
  };
  data.onGoToNewUnitState = [weak](std::string cardId) {
    const auto self = weak.lock();
    return self ? self->RunChild(GoTo<INewUnitState>(self->_resolver, {.CardId = cardId})) : CompletedTask();
  };
  data.onGoToNewUnitSkinState = [weak](std::string skinId) {
    const auto self = weak.lock();
    return self ? self->RunChild(GoTo<INewUnitSkinState>(self->_resolver, {.SkinId = skinId})) : CompletedTask();
  };
}

Task<InstructionPtr> RewardStateBase::Execute(ResourcesPtr, ChildrenPtr, CancellationToken token) {
  return WithCancellation(_stateResult.Task(), std::move(token));
}

Task<> RewardStateBase::OnStop(CancellationToken) {
  _untilStop.Cancel();
  // From here on RunChild returns at once, so a late request from a window that is still open
  // starts no child.
  _controllerChildren = nullptr;
  return CloseView();
}

// Ended waits for the child's end whatever the outcome, so the hook runs in either case. The
// second await then passes a failure on to the caller.
Task<> RewardStateBase::RunChild(InstructionPtr reveal) {
  if (!_controllerChildren) co_return;
  const auto child = _childStates->Run(std::move(reveal), _controllerChildren, _untilStop.Token());
  co_await child.Ended();
  OnAfterChildrenControllerShown();  // A child that has failed mustn't leave the player without a screen.
  co_await child;
}

// Where a friend waits in the hub below, nothing follows. He may have come meanwhile.
void RewardStateBase::OnClose() {
  std::vector<InstructionPtr> next;
  // Both candidates are asked for at once. If both have something, the list becomes joker, None,
  // onboarding; if one has, it goes alone; if neither has, or a friend is there, the state goes
  // back.
  if (!_team->Current()) next = {TryGetJokerState(), _masteryOnboardingController->TryOpenMasteryOnboarding()};
  std::erase(next, StateMachineInstruction::None);
  // The way back from the first would pass the second by. It ends at None.
  if (next.size() > 1) next.insert(next.begin() + 1, StateMachineInstruction::None);
  // TrySetResult lets a second close pass without effect: the popup may be closed by a tap as well
  // as by the end of its child.
  _stateResult.TrySetResult(next.empty() ? StateMachineInstruction::GoBack
                                         : StateMachineInstruction::GoToMany(std::move(next)));
}

// A missing exchange is turned into None, because OnClose erases only None from its list.
InstructionPtr RewardStateBase::TryGetJokerState() const {
  if (!IsOfferedAfterRewards(FeatureNames::jokers, *_featureControlSystem)) return StateMachineInstruction::None;
  const auto exchange = _resolver->Resolve<IJokersFeaturePrioritization>()->TryGetStateMachineInstruction();
  return exchange ? exchange->IgnoreInHistory() : StateMachineInstruction::None;
}

Task<> LootboxRewardState::InitView(RewardScreenData data) {
  // The window is loaded first, so that it has its model before it opens: its OnBeforeShow takes
  // the model and starts the reveal.
  const auto window = co_await UIService::PreloadWindow<LootboxRewardUIWindow>();
  window->SetUsedInState(true);
  window->SetModel(std::move(data));
  co_await UIService::OpenWindow<LootboxRewardUIWindow>(true);
}

Task<> LootboxRewardState::CloseView() {
  // The window may not be loaded when the state stops, so it is looked up without loading it.
  if (const auto window = UIService::TryGetLoadedWindow<LootboxRewardUIWindow>()) window->SetUsedInState(false);
  return UIService::CloseWindow<LootboxRewardUIWindow>(true);
}

Task<> PopupRewardState::InitView(RewardScreenData data) {
  return UIServiceCritical::Get<RewardReceiveUIWindow>()->ShowReward(
      std::make_shared<RewardScreenData>(std::move(data)));
}

Task<> PopupRewardState::CloseView() { return UIServiceCritical::Hide<RewardReceiveUIWindow>(false); }

}  // namespace game::reveals
