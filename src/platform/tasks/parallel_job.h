// Work over a range of indices that the worker threads share, for what a frame needs before it ends.
#pragma once

#include <functional>
#include <memory>

namespace game {

// Made once and scheduled as often as needed. The work must not throw, and each index writes only what is its own.
class ParallelJob {
 public:
  explicit ParallelJob(std::function<void(int index)> work);
  ParallelJob(const ParallelJob&) = delete;
  ~ParallelJob();  // completes it

  // Completes the run before, then begins one over [0, count). A thread takes `batchSize` indices at a time.
  void Schedule(int count, int batchSize = 1);
  // Does on this thread what no worker has taken, and returns when every index is done.
  void Complete();

 private:
  struct State;
  const std::shared_ptr<State> _state;
};

}  // namespace game
