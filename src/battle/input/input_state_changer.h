#pragma once

#include <cstdint>

#include "platform/core/subscription.h"

namespace game::input {

// The player's present action, which decides what the next tap means.
enum class InputState : std::uint8_t {
  Default,
  ChoosingArea,         // a single tap orders an attack on that area
  SettingRallyPoint,    // a single tap, or a squad chosen in the HUD, places the rally point
  RectSquadsSelection,  // the HUD shows the rectangle
};

class InputStateChanger {
 public:
  InputState CurrentState() const { return _currentState; }
  void ChangeState(InputState state);

 private:
  InputState _currentState = InputState::Default;
  Subscription _action;  // while the next tap has a meaning of its own
};

}  // namespace game::input
