// Values that views watch.
#pragma once

#include <functional>
#include <utility>
#include <vector>

#include "framework/events/listener.h"

namespace game {

namespace detail {

class ValueListeners {
 public:
  using Action = std::function<void(const void* value)>;

  void Add(const Object* listener, Action action) { _all.push_back({Listener(listener), std::move(action)}); }
  void Remove(const Object* listener);
  void Notify(const void* value);

 private:
  struct Entry {
    Listener listener;
    Action action;
  };
  std::vector<Entry> _all;
};

}  // namespace detail

// Main thread only.
template <class T>
class ReactiveProperty {
 public:
  explicit ReactiveProperty(T value = {}) : _value(std::move(value)) {}
  ReactiveProperty(const ReactiveProperty&) = delete;

  const T& Value() const { return _value; }

  // Calls everyone, also when the value stays what it was. An action that fails is logged and ends the round.
  void SetValue(T value) {
    _value = std::move(value);
    _listeners.Notify(&_value);
  }
  void SetValueWithoutNotify(T value) { _value = std::move(value); }

  // Calls the action from the next SetValue on, until the listener ends or unsubscribes.
  void Subscribe(const Object* listener, std::function<void(const T&)> action) {
    _listeners.Add(listener,
                   [action = std::move(action)](const void* value) { action(*static_cast<const T*>(value)); });
  }
  void UnsubscribeListener(const Object* listener) { _listeners.Remove(listener); }

 private:
  T _value;
  detail::ValueListeners _listeners;
};

}  // namespace game
