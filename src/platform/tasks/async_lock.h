// A lock that tasks hold over their waits.
#pragma once

#include <deque>
#include <memory>

#include "platform/core/subscription.h"
#include "platform/tasks/completion_source.h"
#include "platform/tasks/task.h"

namespace game {

//   const auto lock = co_await _lock.Acquire();
//
// Held until the returned subscription ends; waiting tasks get it in the order in which they came.
class AsyncLock {
 public:
  Task<Subscription> Acquire();

 private:
  struct State {
    bool isHeld = false;
    std::deque<TaskCompletionSource<>> waiting;
  };
  static void Release(State& state);

  std::shared_ptr<State> _state = std::make_shared<State>();
};

}  // namespace game
