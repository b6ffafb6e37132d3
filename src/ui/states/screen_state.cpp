/*
 * Turns requests for other screens into the end of this state or into a child on top of it, and
 * shows rewards here or passes them on. Begin comes first, as it sets the children and the token
 * that running a child relies on; Leave drops the subscriptions and cancels that token. The
 * state's result can be set once, and IsOpen is false from then on.
 */
#include "ui/states/screen_state.h"

#include "platform/tasks/frame_loop.h"
#include "ui/routes/lobby_scene.h"

namespace game {

ScreenState::ScreenState(std::shared_ptr<Resolver> resolver, Type state, Type window)
    : Services(std::move(resolver)), _state(state), _window(window) {}

bool ScreenState::OnRequest(InstructionPtr instruction) {
  End(std::move(instruction));
  return true;
}

bool ScreenState::OnChildRequest(InstructionPtr child) {
  if (!CanRunChild()) return false;
  RunChild(std::move(child)).Forget();
  return true;
}

Task<> ScreenState::RunChild(InstructionPtr instruction) {
  const auto children = Children();
  if (!children || !IsOpen()) co_return;
  const auto next = co_await _childStates->Run(std::move(instruction), children, UntilStop());
  if (next == StateMachineInstruction::None) co_return;
  // A child that leads to this state's own type doesn't end it, as the player is already here. Any
  // other destination becomes this state's result.
  next->GetTypeOfState() == _state ? OnLedBack(next) : End(next);
}

Task<> ScreenState::Reveal(GainedRewards rewards) {
  if (rewards.addedItems.empty()) return CompletedTask();
  if (!rewards.sourceWidget) rewards.sourceWidget = _window;
  return Reveal(Services->Resolve<IRewardStateResolver>()->Show(rewards));
}

// While a screen waits for the backend, a friend may bring the player into a team, or a late payment be revealed here.
Task<> ScreenState::Reveal(InstructionPtr reveal) {
  if (reveal == StateMachineInstruction::None) co_return;
  if (IsOpen() && !IsChildRunning()) co_return co_await RunChild(std::move(reveal));
  // A shared pointer kept here would hold the instruction alive, and the wait below would then end
  // only with this state.
  const std::weak_ptr<StateMachineInstruction> shown = reveal;  // It is destroyed with what it leads to.
  Services->Resolve<ILegacyStateSwitcher>()->GoToRevealRunAsChild(std::move(reveal));
  co_await WaitUntil([this, shown] { return shown.expired() || !IsOpen(); });
}

void ScreenState::Begin(ResourcesPtr resources, const ChildrenPtr& children, const CancellationToken& token) {
  _resources = resources;
  _children = children;
  _untilStop = CancellationTokenSource(token);
}

void ScreenState::ListenToRequests() {
  for (auto* const requests : {&_requests->OnStateRequested, &_requests->OnLobbyStateRequested})
    ListenTo(*requests, [this](InstructionPtr next) { return OnRequest(std::move(next)); });
  ListenTo(_requests->OnRunChildrenStateRequested,
           [this](InstructionPtr child) { return OnChildRequest(std::move(child)); });
}

// Unlike Listen, this lets requests through while a child runs, since the child may be the one
// asking. Once the state has its result they are refused with false.
void ScreenState::ListenTo(ScreenRequests& requests, std::function<bool(InstructionPtr)> handler) {
  Hold(requests.Subscribe([this, handler](InstructionPtr instruction) {
    const auto self = SharedOf(this);
    return IsOpen() && handler(std::move(instruction));
  }));
}

void ScreenState::Leave() {
  _subscriptions.clear();
  _untilStop.Cancel();
  SetSceneShown(true);
}

void ScreenState::SetSceneShown(bool isShown) {
  // Only changes are sent, so a state that never hid the scene sends nothing when Leave shows it
  // again.
  if (_isSceneShown == isShown || !CoversScene()) return;
  _isSceneShown = isShown;
  const auto scene = Services->Resolve<ILobbySceneObjectsActivenessManipulator>();
  isShown ? scene->SendEnableObjectsIntention() : scene->SendDisableObjectsIntention();
}

}  // namespace game
