/*
 * Joins tasks by awaiting them one after another, and turns a frame-loop delay into a timeout
 * failure.
 */
#include "platform/tasks/combine.h"

#include "platform/tasks/frame_loop.h"

namespace game {

Task<> WhenAll(std::vector<Task<>> tasks) {
  // Waits for every end first, as a failure raised below would otherwise leave while later tasks
  // run.
  for (const auto& task : tasks) co_await task.Ended();
  for (const auto& task : tasks) co_await task;
}

namespace detail {

Task<> FailAfter(std::chrono::nanoseconds limit, CancellationToken token, SharedSource source) {
  try {
    co_await Delay(limit, token);
    source->TrySetException(std::make_exception_ptr(TimeoutException("The operation has timed out.")));
  } catch (const OperationCancelledException&) {
    // The task was faster.
  }
}

}  // namespace detail
}  // namespace game
