// The base of states whose view lies over another screen: a popup, a page of details, a reveal.
//
//   class MasteryProgressionState final : public OverlayState<IMasteryProgressionView, IMasteryProgressionState> {
//    public:
//     using OverlayState::OverlayState;
//
//    private:
//     Task<> Prepare(MasteryProgressionStatePayload payload) override {
//       Window->Initialize(co_await CreateModel(std::move(payload)));
//     }
//
// It is a window state but for this: a request for another screen is followed by the screen below, with which this one
// ends; and a view that is no LightUIWindow stands beside the stack of the window service, and comes from its own
// loader by its interface.
#pragma once

#include "framework/assets/view_loader.h"
#include "ui/states/window_state.h"
#include "ui/windows/light_window.h"
#include "ui/windows/ui_service_starter.h"

namespace game {

template <class TView, class TState, class... TOthers>
class OverlayState : public WindowState<TView, TState, TOthers...> {
 public:
  using WindowState<TView, TState, TOthers...>::WindowState;

 protected:
  Task<Ref<TView>> LoadWindow(const typename TState::Payload& payload) override {
    if constexpr (std::derived_from<TView, LightUIWindow<TView>>)
      return Unused(WindowState<TView, TState, TOthers...>::LoadWindow(payload));
    else
      return Unused(this->Services->template Resolve<ISharedViewLoader<TView>>()->Load(
          this->Resources(), this->UntilStop(), this->Services->template Resolve<IUIContainer>()->GetTransform()));
  }
  bool HearsRequests(const typename TState::Payload& /*payload*/) override { return false; }
  bool OnChildRequest(InstructionPtr /*child*/) override { return false; }
  bool CoversScene() const override { return false; }
  void OnCloseClick() override {
    if (!Payment.IsBusy()) WindowState<TView, TState, TOthers...>::OnCloseClick();
  }

  // The player can't close the window during one. It passes through other windows, and a click too many between them
  // would land beside the popup.
  OneAtATime Payment;

 private:
  // Who presses twice opens one window.
  Task<Ref<TView>> Unused(Task<Ref<TView>> loading) {
    const auto window = co_await std::move(loading);
    if (!window->IsUsedInState()) co_return window;
    this->End(StateMachineInstruction::GoBack);
    co_return Ref<TView>();
  }
};

}  // namespace game
