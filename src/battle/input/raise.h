#pragma once

#include "battle/contracts/input_events.h"

namespace game::input {

// Takes an event from the bus, lets `fill` set its fields, and raises it without waiting for the handlers.
template <class T, class Fill>
void Raise(battle::InputEventBus& bus, Fill fill) {
  auto& event = bus.Get<T>();
  fill(event);
  bus.Invoke(event).Forget();
}

}  // namespace game::input
