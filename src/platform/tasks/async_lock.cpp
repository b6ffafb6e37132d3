/*
 * The returned subscription shares the state, so it can outlive the lock object. Release hands the
 * lock to the next waiting task with isHeld still true, so no newcomer gets in between.
 */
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
  while (!state.waiting.empty()) {
    auto next = std::move(state.waiting.front());
    state.waiting.pop_front();
    if (next.TrySetResult()) return;  // otherwise its wait was cancelled
  }
  state.isHeld = false;
}

}  // namespace game
