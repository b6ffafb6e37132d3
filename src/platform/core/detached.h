// Threads for questions that another program may answer late or never.
#pragma once

#include <future>
#include <thread>
#include <type_traits>
#include <utility>

namespace game {

// Runs the function on a thread of its own, for which neither the future's end nor the program's waits. So it must hold
// on to nothing that ends earlier.
template <class Function, class Result = std::invoke_result_t<Function>>
std::future<Result> RunDetached(Function function) {
  std::packaged_task<Result()> task(std::move(function));
  auto result = task.get_future();
  std::thread(std::move(task)).detach();
  return result;
}

}  // namespace game
