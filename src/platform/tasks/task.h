// Asynchronous functions on the main thread.
//
// A function that returns a Task starts in the call and runs to its first real wait; awaiting a task that has ended
// goes on in the same call. Several may await one task. A task whose handles are gone runs on, and its failure reaches
// UnobservedErrors. A task of an Object keeps that object alive until its body ends. Parameters are taken by value.
#pragma once

#include <coroutine>
#include <cstddef>
#include <cstdint>
#include <exception>
#include <memory>
#include <optional>
#include <type_traits>
#include <utility>

#include "platform/core/errors.h"
#include "platform/core/object.h"
#include "platform/core/type.h"
#include "platform/core/unobserved_errors.h"

namespace game {

template <class T = void>
class Task;

enum class TaskStatus : std::uint8_t { Pending, Succeeded, Failed, Cancelled };

namespace detail {

template <class T>
class TaskPromise;
template <class Self>
std::shared_ptr<void> SelfOf(Self& self);

// A coroutine that waits for a task. Lives in that coroutine's frame.
struct TaskWaiter {
  std::coroutine_handle<> coroutine;
  TaskWaiter* next = nullptr;
};

// The state that a task and the code that completes it share: a coroutine's promise, or that of a completion source.
class TaskState {
 public:
  TaskState(const TaskState&) = delete;

  bool IsDone() const { return _done; }
  TaskStatus Status() const;

  void Retain() { ++_references; }
  void Release() {
    if (--_references == 0) Destroy();
  }
  bool IsHeldOnce() const { return _references == 1; }

  void Await(TaskWaiter& waiter);
  void ThrowIfFailed() {
    _observed = true;
    if (_error) std::rethrow_exception(_error);
  }
  const std::exception_ptr& Error() {
    _observed = true;
    return _error;
  }

 protected:
  using DestroyFunction = void (*)(TaskState& state);
  explicit TaskState(DestroyFunction destroy) : _destroy(destroy) {}
  ~TaskState();

  void Fail(std::exception_ptr error) { _error = std::move(error); }
  void Observe() { _observed = true; }

  // Marks the task as done. Its waiters run before Complete returns; those of a coroutine that has just ended run as
  // soon as it gives way, so that a long chain of tasks doesn't grow the stack.
  void Complete();
  void CompleteBody(std::shared_ptr<void>& self);

 private:
  void Destroy();

  DestroyFunction _destroy;
  TaskWaiter* _firstWaiter = nullptr;
  TaskWaiter* _lastWaiter = nullptr;
  std::exception_ptr _error;
  std::uint32_t _references = 1;
  bool _done = false;
  bool _observed = false;
};

template <class T>
class TaskResult : public TaskState {
 public:
  // Moves the value out when no other task can ask for it.
  T Take() {
    ThrowIfFailed();
    if constexpr (std::is_copy_constructible_v<T>)
      if (!IsHeldOnce()) return *_value;
    return std::move(*_value);
  }

 protected:
  using TaskState::TaskState;
  template <class U>
  void SetValue(U&& value) {
    _value.emplace(std::forward<U>(value));
  }

 private:
  std::optional<T> _value;
};

template <>
class TaskResult<void> : public TaskState {
 public:
  void Take() { ThrowIfFailed(); }

 protected:
  using TaskState::TaskState;
};

// Frames come from a pool of this thread, so that a warm program calls a task without asking the system for memory.
void* AllocateFrame(std::size_t size);
void FreeFrame(void* frame, std::size_t size) noexcept;

// Resumes a coroutine, and then the coroutines that waited for what ends by it.
void Resume(std::coroutine_handle<> coroutine);

template <class T>
class TaskPromiseBase : public TaskResult<T> {
 public:
  Task<T> get_return_object();
  std::suspend_never initial_suspend() noexcept { return {}; }
  void unhandled_exception() { this->Fail(std::current_exception()); }

  struct FinalWait {
    bool await_ready() noexcept { return false; }
    void await_suspend(std::coroutine_handle<TaskPromise<T>> body) noexcept {
      body.promise().CompleteBody(body.promise()._self);
    }
    void await_resume() noexcept {}
  };
  FinalWait final_suspend() noexcept { return {}; }

  static void* operator new(std::size_t size) { return AllocateFrame(size); }
  static void operator delete(void* frame, std::size_t size) { FreeFrame(frame, size); }

 protected:
  explicit TaskPromiseBase(std::shared_ptr<void> self);

 private:
  std::shared_ptr<void> _self;  // the object whose task this is, until the body ends
};

template <class T>
class TaskPromise final : public TaskPromiseBase<T> {
 public:
  TaskPromise() : TaskPromiseBase<T>(nullptr) {}
  // The language offers the coroutine's object and parameters to the constructor.
  template <class Self, class... Parameters>
  explicit TaskPromise(Self& self, Parameters&...) : TaskPromiseBase<T>(SelfOf(self)) {}

  template <class U = T>
  void return_value(U&& value) {
    this->SetValue(std::forward<U>(value));
  }
};

template <>
class TaskPromise<void> final : public TaskPromiseBase<void> {
 public:
  TaskPromise() : TaskPromiseBase<void>(nullptr) {}
  template <class Self, class... Parameters>
  explicit TaskPromise(Self& self, Parameters&...) : TaskPromiseBase<void>(SelfOf(self)) {}

  void return_void() {}
};

// Told by its name: within its own body a closure's type isn't complete yet.
template <class T>
constexpr bool kIsClosure = kRawTypeName<T>.find("(lambda at ") != std::string_view::npos;

template <class Self>
std::shared_ptr<void> SelfOf(Self& self) {
  using Plain = std::remove_cv_t<Self>;
  if constexpr (kIsClosure<Plain>)
    return nullptr;
  else if constexpr (std::is_base_of_v<Object, Plain>)
    return self.Self();
  else
    return nullptr;
}

// Whether a coroutine's first parameter is fine: a value, or the object or closure that it is a member of.
template <class T>
constexpr bool MayHaveTasks() {
  using Plain = std::remove_cvref_t<T>;
  if constexpr (!std::is_reference_v<T> || kIsClosure<Plain>)
    return true;
  else
    return std::is_base_of_v<Object, Plain>;
}

}  // namespace detail

template <class T>
class [[nodiscard]] Task {
 public:
  static_assert(!std::is_reference_v<T>);
  using promise_type = detail::TaskPromise<T>;

  // Holds nothing; awaiting it raises a missing-reference error.
  Task() = default;
  explicit Task(detail::TaskResult<T>& state) : _state(&state) { state.Retain(); }
  Task(const Task& other) : _state(other._state) {
    if (_state) _state->Retain();
  }
  Task(Task&& other) noexcept : _state(std::exchange(other._state, nullptr)) {}
  Task& operator=(Task other) noexcept {
    std::swap(_state, other._state);
    return *this;
  }
  ~Task() {
    if (_state) _state->Release();
  }

  explicit operator bool() const { return _state != nullptr; }
  bool IsDone() const { return State().IsDone(); }
  TaskStatus Status() const { return State().Status(); }

  // The result of a task that has ended, or its failure.
  T Result() const {
    if (!IsDone()) throw InvalidOperationException("The task hasn't ended yet.");
    return Task(*this).State().Take();
  }

  // The error of a failed task, otherwise null. Reading it counts as having handled it.
  std::exception_ptr Error() const { return State().Error(); }

  // Lets the task run on. Its failure reaches UnobservedErrors.
  void Forget() const {}

  class Wait {
   public:
    explicit Wait(Task task) : _task(std::move(task)) {}
    bool await_ready() const { return _task.IsDone(); }
    void await_suspend(std::coroutine_handle<> coroutine) {
      _waiter.coroutine = coroutine;
      _task._state->Await(_waiter);
    }
    T await_resume() { return _task._state->Take(); }

   private:
    Task _task;
    detail::TaskWaiter _waiter;
  };
  // Waits until the task has ended, however it ends. Its failure stays for those who await the task itself.
  class EndWait : public Wait {
   public:
    using Wait::Wait;
    void await_resume() const {}
  };
  EndWait Ended() const { return EndWait(*this); }

  Wait operator co_await() const& { return Wait(*this); }
  Wait operator co_await() && { return Wait(std::move(*this)); }

 private:
  detail::TaskResult<T>& State() const {
    if (!_state) throw MissingReferenceException("There is no task.");
    return *_state;
  }

  detail::TaskResult<T>* _state = nullptr;
};

// Starts a closure as a task that keeps the closure, and the object it belongs to, alive:
//   Start(this, [this]() -> Task<> { ... }).Forget();
template <class Function>
auto Start(const Object* self, Function function) -> decltype(function()) {
  [[maybe_unused]] const auto alive = self->Self();
  co_return co_await function();
}

template <class Function>
auto Start(Function function) -> decltype(function()) {
  co_return co_await function();
}

// A task that has already ended.
Task<> CompletedTask();
template <class T>
Task<T> FromResult(T value) {
  co_return value;
}

namespace detail {

template <class T>
TaskPromiseBase<T>::TaskPromiseBase(std::shared_ptr<void> self)
    : TaskResult<T>([](TaskState& state) {
        auto& promise = static_cast<TaskPromise<T>&>(state);
        std::coroutine_handle<TaskPromise<T>>::from_promise(promise).destroy();
      }),
      _self(std::move(self)) {}

template <class T>
Task<T> TaskPromiseBase<T>::get_return_object() {
  return Task<T>(*this);
}

}  // namespace detail

}  // namespace game

template <class T, class First, class... Rest>
struct std::coroutine_traits<game::Task<T>, First, Rest...> {
  static_assert(!(std::is_reference_v<Rest> || ...), "a task takes its parameters by value");
  static_assert(game::detail::MayHaveTasks<First>(),
                "a task takes its parameters by value, and a class with tasks is an Object");
  using promise_type = typename game::Task<T>::promise_type;
};
