// The base of states that own one window of the window service: they fill it, listen to it and decide what comes next.
//
//   class RearSupportState final : public WindowState<RearSupportUIWindow, IRearSupportState> {
//    public:
//     using WindowState::WindowState;
//
//    private:
//     Task<> Prepare(EmptyPayloadType) override {
//       Listen(Window->CollectClicked, [this] {
//         Collect([] { return MetaServer::EmptyTheHornOfPlenty(false); }, {.obtainSource = ObtainSource::Donate})
//             .Forget();
//       });
//       return CompletedTask();
//     }
//
// Closing the window goes back. Requests for another screen meanwhile end the state with that screen's instruction.
#pragma once

#include <concepts>
#include <functional>
#include <memory>
#include <optional>
#include <type_traits>
#include <utility>
#include <vector>

#include "framework/controllers_tree/controllers_tree.h"
#include "framework/state_machine/state_machine.h"
#include "platform/tasks/async_event.h"
#include "platform/tasks/combine.h"
#include "platform/tasks/completion_source.h"
#include "platform/tasks/frame_loop.h"
#include "platform/tasks/one_at_a_time.h"
#include "ui/popups/await_answer.h"
#include "ui/routes/lobby_scene.h"
#include "ui/routes/reward_states.h"
#include "ui/routes/state_switcher.h"
#include "ui/states/child_states.h"
#include "ui/windows/ui_service.h"

namespace game {

template <class TWindow, class TState, class... TOthers>
class WindowState : public Implements<TState, TOthers...> {
 public:
  using Payload = typename TState::Payload;

  explicit WindowState(std::shared_ptr<Resolver> resolver) : Services(std::move(resolver)) {}

  Task<> OnStart(Payload payload, ResourcesPtr resources, ChildrenPtr children, CancellationToken token) override {
    _resources = resources;
    _children = children;
    _untilStop = CancellationTokenSource(token);
    co_await WaitUntil([] { return !UIService::IsBusy(); }, token);
    if (!CanShow(payload)) co_return End(StateMachineInstruction::GoBack);
    Window = co_await LoadWindow(payload);
    token.ThrowIfCancelled();
    if (!Window) co_return;
    Window->SetUsedInState(true);
    Listen(Window->OnCloseClick, [this] { OnCloseClick(); });
    if (HearsRequests(payload)) ListenToRequests();
    co_await Prepare(std::move(payload));
    token.ThrowIfCancelled();
    if (!IsOpen()) co_return;  // it has found nothing to show
    co_await Show();
    token.ThrowIfCancelled();
    SetSceneShown(false);
    OnShown();
  }
  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr, CancellationToken token) final {
    return WithCancellation(_result.Task(), std::move(token));
  }
  Task<> OnStop(CancellationToken) final { return Leave(); }
  Task<> OnDispose(CancellationToken) final { return Leave(); }  // one that fails while it starts is never stopped

 protected:
  // One that can't show what it is asked for goes back without loading its window.
  virtual bool CanShow(const Payload& /*payload*/) { return true; }
  // Whether requests for other screens are for this one. If not, the screen below follows them, and both end.
  virtual bool HearsRequests(const Payload& /*payload*/) { return true; }
  // For a state that chooses among windows, of which TWindow is the common base. One that has nothing to show ends with
  // its result, and gives none.
  virtual Task<Ref<TWindow>> LoadWindow(const Payload& /*payload*/) {
    if constexpr (std::derived_from<TWindow, UIWindow>)
      return UIService::PreloadWindow<TWindow>();
    else
      return FromResult(Ref<TWindow>());
  }
  virtual Task<> Prepare(Payload payload) = 0;  // before the window is seen
  virtual void OnShown() {}
  virtual void OnLeaving() {}  // once the window has been fetched
  virtual void OnCloseClick() { End(StateMachineInstruction::GoBack); }
  // Another screen is requested, by this one or by a child that doesn't listen itself. They say whether they follow.
  virtual bool OnRequest(InstructionPtr instruction) {
    End(std::move(instruction));
    return true;
  }
  virtual bool OnChildRequest(InstructionPtr child) {
    if (IsChildRunning()) return false;
    RunChild(std::move(child)).Forget();
    return true;
  }
  // A child leads to this very screen, where the player is already.
  virtual void OnLedBack(InstructionPtr /*instruction*/) {}
  virtual Task<> Show() {
    if constexpr (requires { Window->ShowView(UntilStop(), true); })
      return Window->ShowView(UntilStop(), true);
    else
      return Typeless(UIService::OpenWindow<TWindow>(true));
  }
  virtual Task<> Hide() {
    if constexpr (requires { Window->HideView({}, true); })
      return Window->HideView({}, true);
    else
      return UIService::CloseWindow<TWindow>(true);
  }
  virtual bool CoversScene() const { return true; }  // then the lobby's scene needn't be drawn

  // The handler is called until the state has its result, except while a child runs.
  template <class... TArguments>
  void Listen(Event<TArguments...>& event, std::type_identity_t<std::function<void(TArguments...)>> handler) {
    _subscriptions.push_back(event.Subscribe([this, handler](TArguments... arguments) {
      const auto self = SharedOf(this);  // the handler may end the state
      if (IsOpen() && !_childStates->IsRunning()) handler(std::forward<TArguments>(arguments)...);
    }));
  }
  // The button that has raised it stays busy until the handler's task ends.
  template <class... TArguments>
  void Listen(AsyncEvent<TArguments...>& event, std::type_identity_t<std::function<Task<>(TArguments...)>> handler) {
    _subscriptions.push_back(event.Subscribe([this, handler](TArguments... arguments) {
      return IsOpen() && !_childStates->IsRunning() ? handler(std::move(arguments)...) : CompletedTask();
    }));
  }
  // For what is heard while a child runs too: ends with the state.
  void Hold(Subscription subscription) { _subscriptions.push_back(std::move(subscription)); }
  void End(InstructionPtr instruction) { _result.TrySetResult(std::move(instruction)); }
  bool IsOpen() const { return _result.Status() == TaskStatus::Pending && !_untilStop.Token().IsCancelled(); }

  // Runs another state on top of the window, and ends with it. Where that leads to a screen further down, this one ends
  // too.
  Task<> RunChild(InstructionPtr instruction) {
    const auto children = _children.lock();
    if (!children || !IsOpen()) co_return;
    const auto next = co_await _childStates->Run(std::move(instruction), children, _untilStop.Token());
    if (next == StateMachineInstruction::None) co_return;
    next->GetTypeOfState() == Type::Of<TState>() ? OnLedBack(next) : End(next);
  }
  bool IsChildRunning() const { return _childStates->IsRunning(); }
  // Runs a popup or another controller on top of the window, and gives its result, on which this state decides itself.
  // Absent when the state has ended meanwhile.
  template <class TController>
  Task<std::optional<typename TController::Result>> RunOver(typename TController::Payload payload = {}) {
    const auto children = _children.lock();
    if (!children) co_return std::nullopt;
    ++_controllersOnTop;
    const Subscription end([self = SharedOf(this)] { --self->_controllersOnTop; });
    const auto run = RunToDispose(Create<TController>(children, Services), std::move(payload), UntilStop());
    co_await run.Ended();
    if (UntilStop().IsCancelled() || (run.Error() && IsCausedByCancellation(run.Error()))) co_return std::nullopt;
    co_return co_await run;
  }
  bool IsCovered() const { return IsChildRunning() || _controllersOnTop > 0; }
  // Shows what the player has gained.
  Task<> Reveal(GainedRewards rewards) {
    if (rewards.addedItems.empty()) return CompletedTask();
    if (!rewards.sourceWidget) rewards.sourceWidget = Type::Of<TWindow>();
    const auto reveal = Services->template Resolve<IRewardStateResolver>()->Show(rewards);
    return reveal == StateMachineInstruction::None ? CompletedTask() : RunChild(reveal);
  }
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
  Ref<TWindow> Window;

 private:
  void ListenToRequests() {
    for (auto* const requests : {&_requests->OnStateRequested, &_requests->OnLobbyStateRequested})
      ListenTo(*requests, [this](InstructionPtr next) { return OnRequest(std::move(next)); });
    ListenTo(_requests->OnRunChildrenStateRequested,
             [this](InstructionPtr child) { return OnChildRequest(std::move(child)); });
  }
  void ListenTo(ScreenRequests& requests, std::function<bool(InstructionPtr)> handler) {
    _subscriptions.push_back(requests.Subscribe([this, handler](InstructionPtr instruction) {
      const auto self = SharedOf(this);
      return IsOpen() && handler(std::move(instruction));
    }));
  }
  static Task<> Typeless(Task<Ref<TWindow>> opening) { co_await std::move(opening); }
  // However the state ends, its window ends with it.
  Task<> Leave() {
    if (std::exchange(_hasLeft, true)) return CompletedTask();
    if (Window) OnLeaving();
    _subscriptions.clear();
    _untilStop.Cancel();
    SetSceneShown(true);
    if (!Window) return CompletedTask();
    Window->SetUsedInState(false);
    return Hide();
  }
  void SetSceneShown(bool isShown) {
    if (_isSceneShown == isShown || !CoversScene()) return;
    _isSceneShown = isShown;
    const auto scene = Services->template Resolve<ILobbySceneObjectsActivenessManipulator>();
    isShown ? scene->SendEnableObjectsIntention() : scene->SendDisableObjectsIntention();
  }

  const std::shared_ptr<IStateSwitcherObserver> _requests = Services->template Resolve<IStateSwitcherObserver>();
  const std::shared_ptr<ChildStates> _childStates = Services->template Resolve<ChildStates>();
  OneAtATime _collecting;
  TaskCompletionSource<InstructionPtr> _result;
  CancellationTokenSource _untilStop;
  std::weak_ptr<IControllerResources> _resources;
  std::weak_ptr<IControllerChildren> _children;
  std::vector<Subscription> _subscriptions;
  int _controllersOnTop = 0;
  bool _isSceneShown = true;
  bool _hasLeft = false;
};

}  // namespace game
