// Tasks that something other than a coroutine completes.
#pragma once

#include <atomic>
#include <memory>
#include <utility>

#include "platform/core/main_thread.h"
#include "platform/tasks/task.h"

namespace game {

namespace detail {

// A source that isn't completed yet. When the program ends, all of them are cancelled.
class OpenSource {
 public:
  OpenSource(const OpenSource&) = delete;
  static void CancelAll();
  static bool AreCancelled();  // a source that is made during CancelAll is cancelled at once

 protected:
  OpenSource();
  ~OpenSource() { Close(); }
  void Close();

 private:
  virtual void Cancel() = 0;

  OpenSource* _previous = nullptr;
  OpenSource* _next = nullptr;
};

template <class T>
class SourceState final : public TaskResult<T>, OpenSource {
 public:
  SourceState() : TaskResult<T>([](TaskState& state) { delete static_cast<SourceState*>(&state); }) {
    if (AreCancelled()) Cancel();
  }

  template <class... Value>
  bool Succeed(Value&&... value) {
    if (this->IsDone()) return false;
    if constexpr (sizeof...(Value) > 0) this->SetValue(std::forward<Value>(value)...);
    End();
    return true;
  }

  bool Fail(std::exception_ptr error) {
    if (this->IsDone()) return false;
    TaskState::Fail(std::move(error));
    End();
    return true;
  }

  // Gives up a source that can't be completed any more. Tasks that still wait are cancelled.
  void Abandon() {
    if (!this->IsDone() && !this->IsHeldOnce()) Cancel();
    this->Release();
  }
  bool IsSettled() const { return posts == 0 && (this->IsDone() || this->IsHeldOnce()); }

  std::atomic<int> posts = 0;  // completions by other threads that are on their way

  static void* operator new(std::size_t size) { return AllocateFrame(size); }
  static void operator delete(void* state, std::size_t size) { FreeFrame(state, size); }

 private:
  void Cancel() override {
    this->Observe();  // cancelled, which is no failure to report
    Fail(std::make_exception_ptr(OperationCancelledException()));
  }

  void End() {
    Close();
    this->Retain();  // a waiter may let go of the source
    this->Complete();
    this->Release();
  }
};

}  // namespace detail

// Completes a task from outside. The first completion wins, later ones are ignored and answer false. Waiters run before
// the completing call returns. A source that ends without a completion cancels them in the next frame. Another thread
// may complete or end a source that was made on the main thread; that takes effect at the beginning of the next frame,
// and the answer is true.
template <class T = void>
class TaskCompletionSource {
 public:
  TaskCompletionSource() : _state(new detail::SourceState<T>()) {}
  TaskCompletionSource(TaskCompletionSource&& other) noexcept : _state(std::exchange(other._state, nullptr)) {}
  TaskCompletionSource& operator=(TaskCompletionSource&& other) noexcept {
    std::swap(_state, other._state);
    return *this;
  }
  ~TaskCompletionSource() {
    if (!_state) return;
    if (IsMainThread() && _state->IsSettled())
      _state->Release();
    else
      PostToMainThread([state = _state] { state->Abandon(); });
  }

  game::Task<T> Task() const { return game::Task<T>(*_state); }
  TaskStatus Status() const { return _state->Status(); }

  template <class... Value>
  bool TrySetResult(Value... value) {
    static_assert(sizeof...(Value) == (std::is_void_v<T> ? 0 : 1));
    return Complete([... value = std::move(value)](auto& state) mutable { return state.Succeed(std::move(value)...); });
  }
  bool TrySetException(std::exception_ptr error) {
    return Complete([error](auto& state) { return state.Fail(error); });
  }
  bool TrySetCancelled() { return TrySetException(std::make_exception_ptr(OperationCancelledException())); }

 private:
  template <class Function>
  bool Complete(Function complete) {
    if (IsMainThread()) return complete(*_state);
    // Posts keep their order: the one by which this source lets go of the state comes later.
    ++_state->posts;
    PostToMainThread([state = _state, shared = std::make_shared<Function>(std::move(complete))] {
      --state->posts;
      (*shared)(*state);
    });
    return true;
  }

  detail::SourceState<T>* _state;
};

}  // namespace game
