// What every state with a window can do, whatever window that is: listen to it, run other states on top, end with the
// way to the next screen. States derive from WindowState.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <type_traits>
#include <utility>
#include <vector>

#include "framework/controllers_tree/controllers_tree.h"
#include "framework/state_machine/state_machine.h"
#include "platform/tasks/async_event.h"
#include "platform/tasks/completion_source.h"
#include "platform/tasks/one_at_a_time.h"
#include "ui/popups/await_answer.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/routes/reward_states.h"
#include "ui/states/child_states.h"

namespace game {

class ScreenState : public virtual Object {
 protected:
  ScreenState(std::shared_ptr<Resolver> resolver, Type state, Type window);

  virtual void OnCloseClick() { End(StateMachineInstruction::GoBack); }
  // Another screen is requested, by this one or by a child that doesn't listen itself. They say whether they follow.
  virtual bool OnRequest(InstructionPtr instruction);
  virtual bool OnChildRequest(InstructionPtr child);
  // A child leads to this very screen, where the player is already.
  virtual void OnLedBack(InstructionPtr /*instruction*/) {}
  virtual bool CoversScene() const { return true; }  // then the lobby's scene needn't be drawn

  // The handler is called until the state has its result, except while a child runs.
  template <class... TArguments>
  void Listen(Event<TArguments...>& event, std::type_identity_t<std::function<void(TArguments...)>> handler) {
    Hold(event.Subscribe([this, handler](TArguments... arguments) {
      const auto self = SharedOf(this);  // the handler may end the state
      if (IsOpen() && !IsChildRunning()) handler(std::forward<TArguments>(arguments)...);
    }));
  }
  // The button that has raised it stays busy until the handler's task ends.
  template <class... TArguments>
  void Listen(AsyncEvent<TArguments...>& event, std::type_identity_t<std::function<Task<>(TArguments...)>> handler) {
    Hold(event.Subscribe([this, handler](TArguments... arguments) {
      return IsOpen() && !IsChildRunning() ? handler(std::move(arguments)...) : CompletedTask();
    }));
  }
  // For what is heard while a child runs too: ends with the state.
  void Hold(Subscription subscription) { _subscriptions.push_back(std::move(subscription)); }
  void End(InstructionPtr instruction) { _result.TrySetResult(std::move(instruction)); }
  bool IsOpen() const { return _result.Status() == TaskStatus::Pending && !_untilStop.Token().IsCancelled(); }

  // Runs another state on top of the window, and ends with it. Where that leads to a screen further down, this one ends
  // too.
  Task<> RunChild(InstructionPtr instruction);
  bool IsChildRunning() const { return _childStates->IsRunning(); }
  // Runs a popup or another controller on top of the window, and gives its result, on which this state decides itself.
  // Absent when the state has ended meanwhile, or what it was run for (see ui/popups/premise.h).
  template <class TController>
  Task<std::optional<typename TController::Result>> RunOver(typename TController::Payload payload = {},
                                                            CancellationToken purpose = {}) {
    const auto children = Children();
    if (!children) co_return std::nullopt;
    ++_controllersOnTop;
    const Subscription end([self = SharedOf(this)] { --self->_controllersOnTop; });
    const CancellationTokenSource untilOver(UntilStop(), purpose);
    const auto controller = Create<TController>(children, Services);
    const auto run = Run(controller, std::move(payload), untilOver.Token());
    co_await run.Ended();
    co_await TryRunThroughLifecycleToDispose(controller, UntilStop());
    if (untilOver.IsCancelled() || (run.Error() && IsCausedByCancellation(run.Error()))) co_return std::nullopt;
    co_return co_await run;
  }
  bool IsCovered() const { return IsChildRunning() || _controllersOnTop > 0; }
  // Whether what is requested can run on top now. A window that is still opening would cover it.
  bool CanRunChild() const { return HasOpened() && !IsChildRunning(); }
  // Shows what the player has gained: here, or on the screen that he has reached if this one has ended. Ends when he
  // has seen it, which the end of the instruction tells: the caller doesn't keep it.
  Task<> Reveal(GainedRewards rewards);
  Task<> Reveal(InstructionPtr reveal);
  // Takes what the player has pressed for, and reveals what it has brought. One at a time. Says whether that was
  // anything; if the call has failed, the player has been told.
  template <class Call>
  Task<bool> Collect(Call take, GainedRewards shown,
                     SomethingWentWrongSeverity failure = SomethingWentWrongSeverity::NonBlockingNotification) {
    const auto turn = _collecting.TryEnter();
    if (!turn) co_return false;
    const auto taken = co_await AwaitAnswer(std::move(take), failure);
    if (!HasWorked(taken)) co_return false;
    shown.addedItems = taken.items;
    co_await Reveal(std::move(shown));
    co_return !taken.items.empty();
  }
  bool IsCollecting() const { return _collecting.IsBusy(); }
  CancellationToken UntilStop() const { return _untilStop.Token(); }
  // For other controllers, which the state hands them to; null once it has ended.
  ChildrenPtr Children() const { return _children.lock(); }
  ResourcesPtr Resources() const { return _resources.lock(); }

  const std::shared_ptr<Resolver> Services;

 private:
  template <class TWindow, class TState, class... TOthers>
  friend class WindowState;

  void Begin(ResourcesPtr resources, const ChildrenPtr& children, const CancellationToken& token);
  void ListenToRequests();
  void ListenTo(ScreenRequests& requests, std::function<bool(InstructionPtr)> handler);
  void Leave();
  void SetSceneShown(bool isShown);
  virtual bool HasOpened() const = 0;

  const Type _state;
  const Type _window;
  const std::shared_ptr<ILegacyStateSwitcherObserver> _requests = Services->Resolve<ILegacyStateSwitcherObserver>();
  const std::shared_ptr<ChildStates> _childStates = Services->Resolve<ChildStates>();
  OneAtATime _collecting;
  TaskCompletionSource<InstructionPtr> _result;
  CancellationTokenSource _untilStop;
  std::weak_ptr<IControllerResources> _resources;
  std::weak_ptr<IControllerChildren> _children;
  std::vector<Subscription> _subscriptions;
  int _controllersOnTop = 0;
  bool _isSceneShown = true;
};

}  // namespace game
