#include "platform/tasks/background.h"

#include <openssl/crypto.h>

#include <algorithm>
#include <condition_variable>
#include <mutex>
#include <thread>
#include <vector>

#include "platform/core/posts.h"

namespace game {
namespace {

class Workers {
 public:
  Workers() {
    const auto count = std::clamp(std::thread::hardware_concurrency() / 2, 2u, 8u);
    for (unsigned i = 0; i < count; ++i) _threads.emplace_back([this] { Run(); });
  }

  ~Workers() { Finish(); }

  // Work that was taken on is done before the program ends: it may be a player's data. Later work runs in the call.
  void Finish() {
    detail::ClosePosts();  // no frame runs any more: work that waits for one would never end
    {
      const std::lock_guard lock(_mutex);
      _isEnding = true;
    }
    _changed.notify_all();
    for (auto& thread : _threads) thread.join();
    _threads.clear();
  }

  void Add(std::function<void()> work) {
    std::unique_lock lock(_mutex);
    if (_isEnding) {
      lock.unlock();
      return work();
    }
    _work.push_back(std::move(work));
    ++_unfinished;
    lock.unlock();
    _changed.notify_one();
  }

  bool AreBusy() {
    const std::lock_guard lock(_mutex);
    return _unfinished > 0;
  }

 private:
  void Run() {
    std::unique_lock lock(_mutex);
    for (;;) {
      _changed.wait(lock, [this] { return _isEnding || !_work.empty(); });
      if (_work.empty()) return;
      auto work = std::move(_work.front());
      _work.erase(_work.begin());
      lock.unlock();
      work();
      work = nullptr;
      OPENSSL_thread_stop();  // What encryption keeps for each thread would be lost when the process ends.
      lock.lock();
      --_unfinished;
    }
  }

  std::mutex _mutex;
  std::condition_variable _changed;
  std::vector<std::function<void()>> _work;
  int _unfinished = 0;  // with those that run
  std::vector<std::thread> _threads;
  bool _isEnding = false;
};

Workers& TheWorkers() {
  static Workers workers;
  return workers;
}

}  // namespace

void detail::RunOnWorker(std::function<void()> work) { TheWorkers().Add(std::move(work)); }

bool IsWorkingInBackground() { return TheWorkers().AreBusy(); }

void FinishBackgroundWork() { TheWorkers().Finish(); }

}  // namespace game
