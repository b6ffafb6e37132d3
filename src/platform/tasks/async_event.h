// Events whose handlers take their time.
#pragma once

#include <functional>
#include <utility>

#include "platform/core/event.h"
#include "platform/tasks/task.h"

namespace game {

// Starts every handler, in the order of their subscription, and waits for the last one: the others run on by
// themselves. A task that fails keeps none from starting.
template <class... Arguments>
class AsyncEvent : private EventWithResult<Task<>, Arguments...> {
  using Base = EventWithResult<Task<>, Arguments...>;

 public:
  using Base::Clear;
  using Base::HasHandlers;
  using Base::Unsubscribe;

  template <class Owner, class Method>
  void Subscribe(Owner* owner, Method method) {
    Base::Subscribe(owner, method);
  }
  // The function lives on until its task has ended.
  [[nodiscard]] Subscription Subscribe(std::function<Task<>(Arguments...)> function) {
    return Base::Subscribe([function = std::move(function)](Arguments... arguments) {
      return Call(function, std::forward<Arguments>(arguments)...);
    });
  }

  template <class Owner>
  void PassTo(Owner* owner, const AsyncEvent& event) {
    Base::PassTo(owner, event);
  }

  Task<> Raise(Arguments... arguments) const {
    auto last = Base::Raise(std::forward<Arguments>(arguments)...);
    return last ? last : CompletedTask();
  }

 private:
  static Task<> Call(std::function<Task<>(Arguments...)> function, Arguments... arguments) {
    co_await function(std::forward<Arguments>(arguments)...);
  }
};

}  // namespace game
