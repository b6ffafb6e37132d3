#pragma once

#include "ui/states/window_state.h"

namespace game::game_over {

// A state that shows one window over the game-over window, and goes back when that is closed. The battle is still
// loaded, so it follows no requests for screens of the lobby.
template <class TWindow, class TPayload>
class SubScreenState : public WindowState<TWindow, IStateController<TPayload>> {
 public:
  using WindowState<TWindow, IStateController<TPayload>>::WindowState;

 protected:
  bool CoversScene() const override { return false; }
  bool HearsRequests(const TPayload& /*payload*/) override { return false; }
  // The game-over window comes back meanwhile.
  Task<> Hide() override {
    this->Window->HideView({}, true).Forget();
    return CompletedTask();
  }
};

}  // namespace game::game_over
