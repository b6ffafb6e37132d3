// Multicast events whose subscriptions end with their owner.
#pragma once

#include <algorithm>
#include <cstring>
#include <functional>
#include <memory>
#include <mutex>
#include <type_traits>
#include <utility>
#include <vector>

#include "platform/core/errors.h"
#include "platform/core/object.h"
#include "platform/core/subscription.h"

namespace game {

// Handlers run in the order of their subscription; one that was subscribed twice runs twice, and one that throws keeps
// the rest from running. Each Raise calls the handlers that are subscribed when it begins, and gives what the last one
// did. Subscribing and unsubscribing are safe from any thread and while the event is raised.
template <class Result, class... Arguments>
class EventWithResult {
 public:
  // Calls the method until the owner ends or Unsubscribe is called with the same pair.
  template <class Owner, class Method>
    requires std::is_member_function_pointer_v<Method>
  void Subscribe(Owner* owner, Method method) {
    if (owner->WeakSelf().expired()) throw InvalidOperationException("Only an object made by New can subscribe.");
    Handler handler{owner->WeakSelf(), owner, {}, [method, owner](Arguments... arguments) -> Result {
                      return static_cast<Result>((owner->*method)(std::forward<Arguments>(arguments)...));
                    }};
    handler.method.Set(method);
    Add(std::move(handler));
  }

  template <class Owner, class Method>
  void Unsubscribe(Owner* owner, Method method) {
    MethodId id;
    id.Set(method);
    const std::lock_guard lock(_mutex);
    if (!_handlers) return;
    for (auto i = _handlers->size(); i-- > 0;) {
      if ((*_handlers)[i].object != owner || (*_handlers)[i].method != id) continue;
      auto handlers = std::make_shared<Handlers>(*_handlers);
      handlers->erase(handlers->begin() + static_cast<std::ptrdiff_t>(i));
      _handlers = std::move(handlers);
      return;
    }
  }

  // Calls the function for as long as the returned subscription, which owns it, lives.
  Subscription Subscribe(std::function<Result(Arguments...)> function) {
    const auto owned = std::make_shared<std::function<Result(Arguments...)>>(std::move(function));
    Add({owned, owned.get(), {}, [function = owned.get()](Arguments... arguments) -> Result {
           return (*function)(std::forward<Arguments>(arguments)...);
         }});
    return Subscription([owned] {});
  }

  // Raises the owner's event whenever this one is raised, until the owner ends.
  template <class Owner>
  void PassTo(Owner* owner, const EventWithResult& event) {
    if (owner->WeakSelf().expired()) throw InvalidOperationException("Only an object made by New can subscribe.");
    Add({owner->WeakSelf(), owner, {}, [&event](Arguments... arguments) -> Result {
           return event.Raise(std::forward<Arguments>(arguments)...);
         }});
  }

  // Removes every handler.
  void Clear() {
    const std::lock_guard lock(_mutex);
    _handlers = nullptr;
  }

  Result Raise(Arguments... arguments) const {
    const auto handlers = Current();
    if constexpr (std::is_void_v<Result>) {
      if (!handlers) return;
      for (const auto& handler : *handlers)
        if (const auto alive = handler.owner.lock()) handler.call(arguments...);
    } else {
      Result last{};
      if (!handlers) return last;
      for (const auto& handler : *handlers)
        if (const auto alive = handler.owner.lock()) last = handler.call(arguments...);
      return last;
    }
  }

  bool HasHandlers() const {
    const auto handlers = Current();
    return handlers && std::ranges::any_of(*handlers, [](const Handler& handler) { return !handler.owner.expired(); });
  }

 private:
  // The bytes of a pointer to a member function, whatever its class.
  struct MethodId {
    unsigned char bytes[2 * sizeof(void*)] = {};

    template <class Method>
    void Set(Method method) {
      static_assert(sizeof(method) <= sizeof(bytes));
      std::memcpy(bytes, &method, sizeof(method));
    }
    bool operator==(const MethodId&) const = default;
  };

  struct Handler {
    std::weak_ptr<void> owner;
    const void* object;
    MethodId method;
    std::function<Result(Arguments...)> call;
  };
  using Handlers = std::vector<Handler>;

  std::shared_ptr<const Handlers> Current() const {
    const std::lock_guard lock(_mutex);
    return _handlers;
  }

  // The list is never changed, only replaced: a Raise that is under way keeps the one that it began with.
  void Add(Handler handler) {
    const std::lock_guard lock(_mutex);
    auto handlers = std::make_shared<Handlers>();
    if (_handlers)
      for (const auto& other : *_handlers)
        if (!other.owner.expired()) handlers->push_back(other);
    handlers->push_back(std::move(handler));
    _handlers = std::move(handlers);
  }

  mutable std::mutex _mutex;
  std::shared_ptr<const Handlers> _handlers;
};

template <class... Arguments>
using Event = EventWithResult<void, Arguments...>;

}  // namespace game
