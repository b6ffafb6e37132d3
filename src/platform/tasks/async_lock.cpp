#include "platform/tasks/async_lock.h"

#include <utility>

namespace game {

Task<Subscription> AsyncLock::Acquire() {
  return Start([state = _state]() -> Task<Subscription> {
    if (std::exchange(state->isHeld, true)) co_await state->waiting.emplace_back().Task();
    co_return Subscription([state] { Release(*state); });
  });
}

void AsyncLock::Release(State& state) {
  if (state.waiting.empty()) {
    state.isHeld = false;
    return;
  }
  auto next = std::move(state.waiting.front());
  state.waiting.pop_front();
  next.TrySetResult();
}

}  // namespace game
