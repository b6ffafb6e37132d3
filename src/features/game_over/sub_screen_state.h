#pragma once

#include <vector>

#include "ui/routes/battle_states.h"
#include "ui/windows/ui_service.h"

namespace game::game_over {

// A state that shows one window over the game-over window, and goes back when that is closed.
template <class TWindow, class TPayload>
class SubScreenState : public Implements<IStateController<TPayload>> {
 public:
  Task<> OnStart(TPayload payload, ResourcesPtr, ChildrenPtr children, CancellationToken token) final {
    Window = co_await UIService::PreloadWindow<TWindow>();
    Subscriptions.push_back(Window->OnCloseClick.Subscribe([this] { End(StateMachineInstruction::GoBack); }));
    Prepare(std::move(payload), std::move(children), token);
    co_await Window->ShowView(token, true);
  }
  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr, CancellationToken token) final {
    return WithCancellation(_result.Task(), std::move(token));
  }
  Task<> OnStop(CancellationToken token) final {
    Subscriptions.clear();
    if (Window) Window->HideView(std::move(token), true).Forget();
    return CompletedTask();
  }

 protected:
  // Fills the window before it is seen. What runs on top of it gets the token, and ends with it.
  virtual void Prepare(TPayload payload, ChildrenPtr children, CancellationToken token) = 0;

  void End(InstructionPtr next) {
    const auto self = SharedOf(this);  // The result may destroy the state.
    _result.TrySetResult(std::move(next));
  }

  Ref<TWindow> Window;
  std::vector<Subscription> Subscriptions;  // end when the state stops

 private:
  TaskCompletionSource<InstructionPtr> _result;
};

}  // namespace game::game_over
