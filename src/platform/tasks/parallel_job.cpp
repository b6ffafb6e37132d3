#include "platform/tasks/parallel_job.h"

#include <algorithm>
#include <condition_variable>
#include <mutex>
#include <utility>

#include "platform/tasks/background.h"

namespace game {
namespace {

constexpr int kHelpers = 2;

}  // namespace

// Outlives the job where a worker comes to it late; such a worker finds nothing to take.
struct ParallelJob::State {
  std::function<void(int)> work;
  std::mutex mutex;
  std::condition_variable idle;
  int next = 0;
  int count = 0;
  int batchSize = 1;
  int working = 0;
  int expected = 0;             // workers that have been called and have not left yet
  std::shared_ptr<State> self;  // while there are any

  void Work(std::unique_lock<std::mutex>& lock) {
    ++working;
    while (next < count) {
      const auto first = next;
      const auto end = next = std::min(count, first + batchSize);
      lock.unlock();
      for (auto index = first; index < end; ++index) work(index);
      lock.lock();
    }
    if (--working == 0) idle.notify_all();
  }
};

ParallelJob::ParallelJob(std::function<void(int)> work) : _state(std::make_shared<State>()) {
  _state->work = std::move(work);
}

ParallelJob::~ParallelJob() { Complete(); }

void ParallelJob::Schedule(int count, int batchSize) {
  Complete();
  int missing = 0;
  {
    const std::lock_guard lock(_state->mutex);
    _state->next = 0;
    _state->count = count;
    _state->batchSize = std::max(batchSize, 1);
    missing = kHelpers - std::exchange(_state->expected, kHelpers);
    _state->self = _state;
  }
  for (int i = 0; i < missing; ++i)
    detail::RunOnWorker([state = _state.get()] {  // a plain pointer fits into the function without an allocation
      std::shared_ptr<State> last;
      std::unique_lock lock(state->mutex);
      state->Work(lock);
      if (--state->expected == 0) last = std::move(state->self);
    });
}

void ParallelJob::Complete() {
  std::unique_lock lock(_state->mutex);
  _state->Work(lock);
  _state->idle.wait(lock, [this] { return _state->working == 0; });
}

}  // namespace game
