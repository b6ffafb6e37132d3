/*
 * Keeps the listeners of a property in one list and calls them in rounds, without knowing the type
 * of the value. Add, Remove and Notify all change the list through Change, which copies it while a
 * round still reads it, so an action may subscribe, unsubscribe or set the value again. Entries
 * are matched by address, which means something only while the listener lives; those of ended
 * listeners are cleared by Add and at the end of a completed round.
 */
#include "framework/events/reactive_property.h"

#include <algorithm>

#include "framework/logging/log_manager.h"
#include "platform/scene/scene_object.h"

namespace game::detail {
namespace {

const LoggerOf<ReactiveProperty<int>> s_log;

std::string NameOf(const Object& object) {
  const auto* const sceneObject = dynamic_cast<const SceneObject*>(&object);
  return sceneObject ? sceneObject->Name() : ClassNameOf(object);
}

class ValueSubscription final : public Implements<IDisposable> {
 public:
  ValueSubscription(std::weak_ptr<ValueListeners> listeners, Listener listener)
      : _listeners(std::move(listeners)), _listener(std::move(listener)) {}

  void Dispose() override {
    const auto listeners = _listeners.lock();
    const auto listener = _listener.Lock();
    // A listener that has ended is left alone: its address may by now belong to another object,
    // whose actions Remove would take away.
    if (listeners && listener) listeners->Remove(listener.get());
  }

 private:
  const std::weak_ptr<ValueListeners> _listeners;
  const Listener _listener;
};

}  // namespace

std::shared_ptr<IDisposable> ValueListeners::Add(const Object* listener, Action action) {
  auto& entries = Change();
  // Ended entries go first, so that a new object at a reused address is not grouped with the
  // actions of an old one.
  std::erase_if(entries, [](const Entry& entry) { return !entry.listener.Lock(); });
  const auto last =
      std::find_if(entries.rbegin(), entries.rend(), [&](const Entry& entry) { return entry.listener.Is(listener); });
  // With entries [A, B], a second action of A goes in before B and gives [A, A, B]. The search
  // runs backwards, so `base()` is the place just after the last match; without a match it would
  // be the front, hence the separate case for the end.
  entries.insert(last == entries.rend() ? entries.end() : last.base(), {Listener(listener), std::move(action)});
  return New<ValueSubscription>(SharedOf(this), Listener(listener));
}

void ValueListeners::Remove(const Object* listener) {
  std::erase_if(Change(), [&](const Entry& entry) { return entry.listener.Is(listener); });
}

void ValueListeners::Notify(const void* value) {
  const auto self = Self();  // an action may end the property
  bool hasEnded = false;
  // `round` is a second owner of the list, which is what makes Change copy it. An action added
  // during the round waits for the next one, and one removed during the round is still called if
  // its listener lives.
  for (const auto round = _entries; const auto& [listener, action] : *round) {
    const auto alive = listener.Lock();
    hasEnded |= !alive;
    try {
      if (alive) action(value);
    } catch (...) {
      // Only the action can throw here, and it runs only for a living listener, so `alive` is not
      // null.
      s_log.Write(LogLevel::Critical, std::current_exception(), "Exception during call [{0}] action of object [{1}]",
                  "Name", NameOf(*alive));
      // Ended entries stay in the list on this path, until a later Add or a round that completes.
      return;
    }
  }
  // `round` is gone by now, so this changes the list in place unless an outer round still reads
  // it.
  if (hasEnded) std::erase_if(Change(), [](const Entry& entry) { return !entry.listener.Lock(); });
}

// A round that is under way keeps the list that it began with.
ValueListeners::Entries& ValueListeners::Change() {
  // A count of one means that no round holds the list. After the first copy the new list has one
  // owner again, so further changes in the same round do not copy it once more.
  if (_entries.use_count() > 1) _entries = std::make_shared<Entries>(*_entries);
  return *_entries;
}

}  // namespace game::detail
