#include "platform/tasks/task.h"

#include <algorithm>
#include <vector>

#include "platform/core/main_thread.h"

namespace game {
namespace {

// Coroutines that can go on, the next one last. A call that resumes one empties the part of the stack that it added:
// the order is that of plain nested calls, without their depth.
class ReadyStack {
 public:
  void Push(detail::TaskWaiter* waiters) {
    const auto begin = static_cast<std::ptrdiff_t>(_ready.size());
    for (; waiters; waiters = waiters->next) _ready.push_back(waiters->coroutine);
    std::reverse(_ready.begin() + begin, _ready.end());
  }

  std::size_t Size() const { return _ready.size(); }

  void RunDownTo(std::size_t size) {
    // Sources that complete one another would nest here. Far down, the rest waits for the outer loops.
    if (_depth >= kDeepest) return;
    ++_depth;
    while (_ready.size() > size) {
      const auto next = _ready.back();
      _ready.pop_back();
      next.resume();
    }
    --_depth;
  }

 private:
  static constexpr int kDeepest = 100;

  std::vector<std::coroutine_handle<>> _ready;
  int _depth = 0;
};

// Both outlast everything: objects that end with the program let go of their tasks then.
[[clang::no_destroy]] ReadyStack s_ready;

// States without any references. Ending one can let go of the next.
[[clang::no_destroy]] std::vector<std::pair<void (*)(detail::TaskState&), detail::TaskState*>> s_ended;
bool s_isEnding = false;

}  // namespace

Task<> CompletedTask() { co_return; }

namespace detail {

void Resume(std::coroutine_handle<> coroutine) {
  const auto size = s_ready.Size();
  coroutine.resume();
  if (s_ready.Size() > size) s_ready.RunDownTo(size);
}

TaskState::~TaskState() {
  if (_error && !_observed) UnobservedErrors::Report(_error);
}

TaskStatus TaskState::Status() const {
  if (!_done) return TaskStatus::Pending;
  if (!_error) return TaskStatus::Succeeded;
  return IsCancellation(_error) ? TaskStatus::Cancelled : TaskStatus::Failed;
}

void TaskState::Await(TaskWaiter& waiter) {
  AssertMainThread();
  if (_lastWaiter)
    _lastWaiter->next = &waiter;
  else
    _firstWaiter = &waiter;
  _lastWaiter = &waiter;
}

void TaskState::Complete() {
  AssertMainThread();
  _done = true;
  const auto size = s_ready.Size();
  s_ready.Push(std::exchange(_firstWaiter, nullptr));
  s_ready.RunDownTo(size);
}

void TaskState::CompleteBody(std::shared_ptr<void>& self) {
  _done = true;
  // The frame, and `self` in it, may end with the release.
  const auto object = std::move(self);
  s_ready.Push(std::exchange(_firstWaiter, nullptr));
  Release();
}

void TaskState::Destroy() {
  s_ended.emplace_back(_destroy, this);
  if (s_isEnding) return;
  s_isEnding = true;
  while (!s_ended.empty()) {
    const auto [destroy, state] = s_ended.back();
    s_ended.pop_back();
    destroy(*state);
  }
  s_isEnding = false;
}

}  // namespace detail
}  // namespace game
