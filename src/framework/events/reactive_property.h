// Values that views watch.
#pragma once

#include <functional>
#include <memory>
#include <utility>
#include <vector>

#include "framework/events/listener.h"

namespace game {

namespace detail {

class ValueListeners final : public Object {
 public:
  using Action = std::function<void(const void* value)>;

  std::shared_ptr<IDisposable> Add(const Object* listener, Action action);
  void Remove(const Object* listener);
  void Notify(const void* value);

 private:
  struct Entry {
    Listener listener;
    Action action;
  };
  using Entries = std::vector<Entry>;

  Entries& Change();

  std::shared_ptr<Entries> _entries = std::make_shared<Entries>();  // those of one listener stand together
};

}  // namespace detail

// Main thread only.
template <class T>
class ReactiveProperty {
 public:
  explicit ReactiveProperty(T value = {}) : _value(std::move(value)) {}
  ReactiveProperty(const ReactiveProperty&) = delete;

  const T& Value() const { return _value; }

  // Calls everyone who listens now, listener by listener, also when the value stays what it was. An action that fails
  // is logged and ends the round.
  void SetValue(T value) {
    _value = value;
    _listeners->Notify(&value);
  }
  void SetValueWithoutNotify(T value) { _value = std::move(value); }

  // Calls the action from the next SetValue on, until the listener ends or unsubscribes. Disposing the result
  // unsubscribes the listener, with all its actions; dropping it changes nothing.
  std::shared_ptr<IDisposable> Subscribe(const Object* listener, std::function<void(const T&)> action) {
    return _listeners->Add(listener, [action = std::move(action)](const void* value) {
      if (action) action(*static_cast<const T*>(value));
    });
  }
  void UnsubscribeListener(const Object* listener) { _listeners->Remove(listener); }

 private:
  T _value;
  const std::shared_ptr<detail::ValueListeners> _listeners = New<detail::ValueListeners>();
};

}  // namespace game
