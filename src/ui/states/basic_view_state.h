// The base of states that have one view: they fill it, listen to it and decide what comes next.
//
//   class MapSelectionState : public BasicViewState<IMapSelectionView, MapSelectionModel> {
//    public:
//     using BasicViewState::BasicViewState;
//
//    protected:
//     Task<> SetInitialViewState(MapSelectionModel payload, Ref<IMapSelectionView> view, CancellationToken) override;
//     void SubscribeOnInput(Ref<IMapSelectionView> view) override { Listen(view->OnChosen, [this] { GoBack(); }); }
//
// Closing the view, by its own control or by a key, goes back. New screens stand on WindowState or OverlayState, which
// can do more. This one starts at once: it waits neither for windows that are still opening or closing, nor for its own
// view to appear.
#pragma once

#include <functional>
#include <memory>
#include <type_traits>
#include <utility>
#include <vector>

#include "framework/assets/view_loader.h"
#include "framework/state_machine/state_machine.h"
#include "platform/tasks/combine.h"
#include "platform/tasks/completion_source.h"
#include "ui/windows/light_window.h"
#include "ui/windows/ui_service_starter.h"

namespace game {

template <class TView, class TPayload = void>
class BasicViewState : public Implements<IStateController<TPayload>> {
 public:
  BasicViewState(std::shared_ptr<ISharedViewLoader<TView>> sharedViewLoader, std::shared_ptr<IUIContainer> uiContainer)
      : SharedViewLoader(std::move(sharedViewLoader)), _uiContainer(std::move(uiContainer)) {}

  // Ends while the view is still appearing.
  Task<> OnStart(TPayload payload, ResourcesPtr resources, ChildrenPtr children, CancellationToken token) override {
    Payload = std::move(payload);
    ControllerResources = resources;
    ControllerChildren = std::move(children);
    _lifecycle = CancellationTokenSource(token);
    View = co_await SharedViewLoader->Load(resources, token, _uiContainer->GetTransform());
    token.ThrowIfCancelled();
    resources->Attach([self = SharedOf(this)] { self->Disconnect(); });  // also when it is never stopped
    co_await SetInitialViewState(Payload, View, token);
    token.ThrowIfCancelled();
    _isConnected = true;
    View->SetUsedInState(true);
    View->OnCloseClick.Subscribe(this, &BasicViewState::OnCloseButtonPressed);
    SubscribeOnInput(View);
    const auto showing = ShowView(token);
    co_await showing.Ended();
    if (showing.Error()) co_await OnStop(token);  // which only a state that has started gets
    co_await showing;
  }
  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr, CancellationToken token) final {
    return WithCancellation(CompletionSource.Task(), std::move(token));
  }
  Task<> OnStop(CancellationToken token) final {
    Disconnect();
    return HideView(std::move(token));
  }

 protected:
  // Before the view is seen.
  virtual Task<> SetInitialViewState(TPayload payload, Ref<TView> view, CancellationToken token) = 0;
  virtual void SubscribeOnInput(Ref<TView> /*view*/) {}
  virtual void UnsubscribeOnInput(Ref<TView> /*view*/) {}

  // The handler is called until the state has its result or stops.
  template <class... TArguments>
  void Listen(Event<TArguments...>& event, std::type_identity_t<std::function<void(TArguments...)>> handler) {
    _subscriptions.push_back(event.Subscribe([this, handler](TArguments... arguments) {
      const auto self = SharedOf(this);  // the handler may end the state
      if (CompletionSource.Status() == TaskStatus::Pending) handler(std::forward<TArguments>(arguments)...);
    }));
  }

  virtual Task<> ShowView(CancellationToken token) {
    ShowOrGoBack(std::move(token)).Forget();
    return CompletedTask();
  }
  virtual Task<> HideView(CancellationToken token) { return View->HideView(std::move(token), true); }
  virtual void OnCloseButtonPressed() { GoBack(); }
  virtual void GoBack() { CompletionSource.TrySetResult(StateMachineInstruction::GoBack); }

  // For the state's own work: cancelled when it stops.
  CancellationToken LifecycleCancellationToken() const { return _lifecycle.Token(); }

  const std::shared_ptr<ISharedViewLoader<TView>> SharedViewLoader;
  TaskCompletionSource<InstructionPtr> CompletionSource;  // the first result set on it is the state's
  Ref<TView> View;
  TPayload Payload;
  ResourcesPtr ControllerResources;
  ChildrenPtr ControllerChildren;

 private:
  // The player couldn't leave a view that he doesn't see.
  Task<> ShowOrGoBack(CancellationToken token) {
    const auto showing = View->ShowView(std::move(token), true);
    co_await showing.Ended();
    if (showing.Error()) CompletionSource.TrySetResult(StateMachineInstruction::GoBack);
    co_await showing;
  }
  void Disconnect() {
    if (std::exchange(_isConnected, false) && View) {
      View->SetUsedInState(false);
      View->OnCloseClick.Unsubscribe(this, &BasicViewState::OnCloseButtonPressed);
      UnsubscribeOnInput(View);
    }
    _subscriptions.clear();
    _lifecycle.Cancel();
  }

  const std::shared_ptr<IUIContainer> _uiContainer;
  CancellationTokenSource _lifecycle;
  std::vector<Subscription> _subscriptions;
  bool _isConnected = false;
};

// Without a payload.
template <class TView>
class BasicViewState<TView, void> : public BasicViewState<TView, EmptyPayloadType> {
 public:
  using BasicViewState<TView, EmptyPayloadType>::BasicViewState;

 protected:
  virtual Task<> SetInitialViewState(Ref<TView> view, CancellationToken token) = 0;
  Task<> SetInitialViewState(EmptyPayloadType, Ref<TView> view, CancellationToken token) final {
    return SetInitialViewState(view, std::move(token));
  }
};

}  // namespace game
