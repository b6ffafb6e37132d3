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

#include "platform/tasks/combine.h"
#include "platform/tasks/frame_loop.h"
#include "ui/states/screen_state.h"
#include "ui/windows/ui_service.h"

namespace game {

template <class TWindow, class TState, class... TOthers>
class WindowState : public ScreenState, public Implements<TState, TOthers...> {
 public:
  using Payload = typename TState::Payload;

  explicit WindowState(std::shared_ptr<Resolver> resolver)
      : ScreenState(std::move(resolver), Type::Of<TState>(), Type::Of<TWindow>()) {}

  Task<> OnStart(Payload payload, ResourcesPtr resources, ChildrenPtr children, CancellationToken token) override {
    Begin(resources, children, token);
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
    _hasOpened = true;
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

  Ref<TWindow> Window;

 private:
  static Task<> Typeless(Task<Ref<TWindow>> opening) { co_await std::move(opening); }
  // However the state ends, its window ends with it.
  Task<> Leave() {
    if (std::exchange(_hasLeft, true)) return CompletedTask();
    if (Window) OnLeaving();
    ScreenState::Leave();
    if (!Window) return CompletedTask();
    Window->SetUsedInState(false);
    return Hide();
  }

  // The player can press things already while the rest of a screen comes.
  bool HasOpened() const final {
    const auto* const window = dynamic_cast<const UIWindow*>(Window.Get());
    return _hasOpened || (window && window->Shown());
  }

  bool _hasOpened = false;
  bool _hasLeft = false;
};

}  // namespace game
