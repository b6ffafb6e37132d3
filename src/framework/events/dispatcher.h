// Event buses: one for each family of events, whose handlers are told apart by the event's very class.
//
//   _bus->Subscribe<ProfileChangedEvent>(this, &MainMenu::OnProfileChanged);
//   _bus->Invoke(_bus->Get<ProfileChangedEvent>().Setup(profile)).Forget();
#pragma once

#include <concepts>
#include <functional>
#include <list>
#include <memory>
#include <mutex>
#include <string>
#include <type_traits>
#include <typeindex>
#include <typeinfo>
#include <unordered_map>
#include <utility>
#include <vector>

#include "framework/events/listener.h"
#include "platform/core/subscription.h"
#include "platform/tasks/task.h"

namespace game {

// The event of a bus. The bus uses its events again and again: don't keep one after its own handler has ended.
class IDispatchableEvent {
 public:
  virtual ~IDispatchableEvent() = default;
  virtual void Reset() = 0;
};

namespace detail {

// A bus that doesn't know the classes of its events: they go through it as addresses.
class EventBus : public Object {
 protected:
  // Returns a task when there is something to wait for, otherwise an empty one.
  using Handler = std::function<Task<>(void* event)>;

  struct PooledEvent {
    std::shared_ptr<void> address;
    IDispatchableEvent* event;
  };

  void RegisterEvent(const IDispatchableEvent& prototype);
  void Add(const std::type_info& type, Listener listener, Handler handler);
  void Remove(const std::type_info& type, const Object* listener);
  void RemoveFromAll(const Object* listener);
  void* Take(const std::type_info& type, PooledEvent (*make)());
  Task<> Raise(const std::type_info* type, void* event);

 private:
  struct Entry {
    Listener listener;
    Handler handler;
  };

  struct Dispatchable {
    std::string name;
    std::list<Entry> entries;  // stay where they are while handlers subscribe others
    int calls = 0;             // of Call that run
    std::vector<PooledEvent> ready;
    std::vector<PooledEvent> busy;
  };

  Dispatchable& Find(const std::type_info& type);
  static void Call(Dispatchable& dispatchable, void* event, std::vector<Task<>>& running);
  static void Remove(Dispatchable& dispatchable, const Object* listener);
  void Free(Dispatchable& dispatchable, const void* event);

  std::unordered_map<std::type_index, Dispatchable> _meta;
  std::recursive_mutex _poolMutex;  // guards the events, ready and busy; one that is reset may take another
  std::vector<Task<>> _spareList;   // for the next event with tasks, so that it allocates nothing
};

}  // namespace detail

// The bus of the events that derive from V. Main thread only, except Get.
template <class V>
class Dispatcher final : public detail::EventBus {
 public:
  // Knows the classes of these events, and no others: whatever is done with another one fails.
  explicit Dispatcher(const std::vector<std::shared_ptr<V>>& dispatchableEvents) {
    for (const auto& event : dispatchableEvents) RegisterEvent(*event);
  }

  // The method takes a `const T&`, or is a task that takes a `const T*`. It is called until the listener ends or
  // unsubscribes; subscribed twice, it is called twice.
  template <class T, class Owner, class Method>
    requires std::derived_from<T, V> && std::is_member_function_pointer_v<Method>
  void Subscribe(Owner* listener, Method method) {
    Add(typeid(T), Listener(listener), [listener, method](void* event) -> Task<> {
      auto* const typed = static_cast<T*>(event);
      if constexpr (std::invocable<Method, Owner*, T&>) {
        std::invoke(method, listener, *typed);
        return {};
      } else {
        return std::invoke(method, listener, typed);
      }
    });
  }

  template <std::derived_from<V> T>
  void Subscribe(const Object* listener, std::function<void(const T&)> action) {
    Add(typeid(T), Listener(listener), [action = std::move(action)](void* event) -> Task<> {
      action(*static_cast<T*>(event));
      return {};
    });
  }

  // The same, but no longer than the returned subscription lives. That may outlast the bus.
  template <std::derived_from<V> T>
  Subscription Listen(const Object* listener, std::function<void(const T&)> action) {
    class Hearing final : public Object {};  // ends with the subscription
    const auto hearing = New<Hearing>();
    Subscribe<T>(hearing.get(), [listener = Listener(listener), action = std::move(action)](const T& event) {
      if (const auto alive = listener.Lock()) action(event);
    });
    return Subscription([hearing] {});
  }

  // Removes the listener's handlers. With null, those of all listeners.
  template <std::derived_from<V> T>
  void UnsubscribeListener(const Object* listener) {
    Remove(typeid(T), listener);
  }
  void UnsubscribeListener(const Object* listener) { RemoveFromAll(listener); }

  // An event to fill and to hand to Invoke.
  template <std::derived_from<V> T>
  T& Get() {
    return *static_cast<T*>(Take(typeid(T), []() -> PooledEvent {
      const auto event = std::make_shared<T>();
      return {event, event.get()};
    }));
  }

  // Calls the handlers, last subscribed first, then waits for the tasks among them together. The event is reset and
  // used again after that, also when one of them fails.
  template <std::derived_from<V> T>
  Task<> Invoke(T& metaEvent) {
    return Raise(&typeid(T), &metaEvent);
  }
};

}  // namespace game
