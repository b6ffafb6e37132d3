// Work on other threads, for what would hold up the frame: files, compression, ciphers.
#pragma once

#include <functional>
#include <memory>
#include <type_traits>
#include <utility>

#include "platform/tasks/completion_source.h"
#include "platform/tasks/task.h"

namespace game {

namespace detail {
void RunOnWorker(std::function<void()> work);
}

// Runs the function on a worker thread. The task ends on the main thread with its result or failure. What the function
// captures must be safe to use there.
template <class Function, class Result = std::invoke_result_t<Function>>
Task<Result> RunInBackground(Function function) {
  const auto source = std::make_shared<TaskCompletionSource<Result>>();
  auto task = source->Task();
  detail::RunOnWorker([source, function = std::make_shared<Function>(std::move(function))] {
    try {
      if constexpr (std::is_void_v<Result>) {
        (*function)();
        source->TrySetResult();
      } else {
        source->TrySetResult((*function)());
      }
    } catch (...) {
      source->TrySetException(std::current_exception());
    }
  });
  return task;
}

// Whether some of the work that was taken on isn't done yet.
bool IsWorkingInBackground();

// Returns when all work that was taken on is done. A program calls it after its last frame: when main returns, what the
// work uses is destroyed.
void FinishBackgroundWork();

}  // namespace game
