// What the popups have in common that the main menu brings up by itself.
#pragma once

#include "framework/state_machine/state_machine.h"
#include "platform/tasks/combine.h"
#include "ui/routes/feature_control.h"
#include "ui/routes/reward_states.h"
#include "ui/windows/ui_service.h"

namespace game {

// The way to the reveal; None when nothing was gained.
inline InstructionPtr RevealOf(Resolver& resolver, const GainedRewards& rewards) {
  if (rewards.addedItems.empty()) return StateMachineInstruction::None;
  return resolver.Resolve<IRewardStateResolver>()->Show(rewards);
}

// A state that shows one window of the window service, and goes back at once when it has nothing to show.
template <class TWindow>
class PopupState : public Implements<IStateController<>, IOnDemandController<InstructionPtr>> {
 public:
  InstructionPtr GetDefaultResult() final { return StateMachineInstruction::GoBack; }

  Task<> OnStart(EmptyPayloadType, ResourcesPtr resources, ChildrenPtr, CancellationToken token) final {
    resources->Attach([self = SharedOf(this)] { self->Leave().Forget(); });  // also when it is never stopped
    Window = co_await UIService::PreloadWindow<TWindow>();
    Window->SetUsedInState(true);
    Prepare();
    Listen(Window->OnCloseClick, [this] { OnCloseClick(); });
    co_await Window->ShowView(token, true);
  }
  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr, CancellationToken token) final {
    return WithCancellation(_result.Task(), std::move(token));
  }
  Task<> OnStop(CancellationToken) final { return Leave(); }

 protected:
  virtual void Prepare() = 0;  // fills the window before it is seen
  virtual void OnCloseClick() { End(StateMachineInstruction::GoBack); }

  // The handler is called until the state has its result.
  void Listen(Event<>& event, std::function<void()> handler) {
    _subscriptions.push_back(event.Subscribe([this, handler] {
      const auto self = SharedOf(this);  // the handler may end the state
      if (_result.Status() == TaskStatus::Pending) handler();
    }));
  }
  void End(InstructionPtr instruction) { _result.TrySetResult(std::move(instruction)); }

  Ref<TWindow> Window;

 private:
  Task<> Leave() {
    _subscriptions.clear();
    if (std::exchange(_hasLeft, true) || !Window) return CompletedTask();
    Window->SetUsedInState(false);
    return Window->HideView({}, true);
  }

  TaskCompletionSource<InstructionPtr> _result;
  std::vector<Subscription> _subscriptions;
  bool _hasLeft = false;
};

// Offers a state to the feature control whenever that says that it would run.
template <class TState>
class OnDemandFeature : public Implements<IPrioritizingFeature> {
 public:
  OnDemandFeature(std::shared_ptr<Resolver> resolver, std::string featureName, typename TState::Payload payload = {})
      : _resolver(std::move(resolver)), _featureName(std::move(featureName)), _payload(std::move(payload)) {}

  std::string FeatureName() const final { return _featureName; }
  InstructionPtr TryGetStateMachineInstruction() final {
    return _resolver->Resolve<TState>()->ShouldControllerRun() ? GoTo<TState>(_resolver, _payload) : nullptr;
  }

 private:
  const std::shared_ptr<Resolver> _resolver;
  const std::string _featureName;
  const typename TState::Payload _payload;
};

}  // namespace game
