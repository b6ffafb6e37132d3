// Waiting for several tasks, or not for ever.
#pragma once

#include <chrono>
#include <memory>
#include <tuple>
#include <type_traits>
#include <utility>
#include <vector>

#include "platform/core/cancellation.h"
#include "platform/tasks/completion_source.h"
#include "platform/tasks/task.h"

namespace game {

// Waits for all tasks; then raises the first failure in their order. Others reach UnobservedErrors.
Task<> WhenAll(std::vector<Task<>> tasks);

// Calls the function with each item and gives the tasks:
//   co_await WhenAll(StartAll(runners, [&](const auto& runner) { return runner->Stop(token); }));
template <class Items, class Function>
auto StartAll(const Items& items, Function start) {
  std::vector<std::invoke_result_t<Function&, const typename Items::value_type&>> tasks;
  tasks.reserve(items.size());
  for (const auto& item : items) tasks.push_back(start(item));
  return tasks;
}

template <class T>
Task<std::vector<T>> WhenAll(std::vector<Task<T>> tasks) {
  for (const auto& task : tasks) co_await task.Ended();
  std::vector<T> results;
  results.reserve(tasks.size());
  for (auto& task : tasks) results.push_back(co_await std::move(task));
  co_return results;
}

template <class... Tasks>
  requires(std::is_same_v<Tasks, Task<>> && ...)
Task<> WhenAll(Task<> first, Tasks... rest) {
  return WhenAll(std::vector<Task<>>{std::move(first), std::move(rest)...});
}

template <class... T>
  requires(!std::is_void_v<T> && ...)
Task<std::tuple<T...>> WhenAll(Task<T>... tasks) {
  (co_await tasks.Ended(), ...);
  co_return std::tuple<T...>{co_await std::move(tasks)...};
}

namespace detail {

using SharedSource = std::shared_ptr<TaskCompletionSource<>>;

// Completes the source when the task ends, however it ends.
template <class T>
Task<> ReportEnd(Task<T> task, SharedSource source) {
  co_await task.Ended();
  source->TrySetResult();
}

Task<> FailAfter(std::chrono::nanoseconds limit, CancellationToken token, SharedSource source);

}  // namespace detail

// The task's result, unless the token is cancelled first; the task itself runs on.
template <class T>
Task<T> WithCancellation(Task<T> task, CancellationToken token) {
  if (!task.IsDone()) {
    token.ThrowIfCancelled();
    const auto end = std::make_shared<TaskCompletionSource<>>();
    const auto registration = token.Register([end] { end->TrySetCancelled(); });
    detail::ReportEnd(task, end).Forget();
    co_await end->Task();
  }
  co_return co_await std::move(task);
}

// The task's result, or a TimeoutException when it takes longer than the limit; the task itself runs on.
template <class T>
Task<T> WithTimeout(Task<T> task, std::chrono::nanoseconds limit) {
  if (!task.IsDone()) {
    const auto end = std::make_shared<TaskCompletionSource<>>();
    CancellationTokenSource timer;
    detail::FailAfter(limit, timer.Token(), end).Forget();
    detail::ReportEnd(task, end).Forget();
    co_await end->Task();
    timer.Cancel();
  }
  co_return co_await std::move(task);
}

}  // namespace game
