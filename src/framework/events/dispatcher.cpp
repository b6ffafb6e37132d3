/*
 * Carries events from Get to their handlers and back into a pool. Take moves an event from ready
 * to busy, Raise calls the handlers and waits for their tasks, and Free resets the event and makes
 * it ready again. Handlers may subscribe, unsubscribe and raise while they run, so entries are
 * erased only when no Call further out is walking the same list; calls counts those walks.
 */
#include "framework/events/dispatcher.h"

#include <algorithm>
#include <bit>

#include "framework/logging/log_manager.h"
#include "platform/core/format.h"
#include "platform/logging/console.h"

namespace game::detail {
namespace {

const LoggerOf<Dispatcher<IDispatchableEvent>> s_log;

}  // namespace

void EventBus::RegisterEvent(const IDispatchableEvent& prototype) {
  if (_meta.contains(typeid(prototype))) {
    const auto message = Format("Duplicate key registration for {0}", FullClassNameOf(prototype));
    Console::Warning(message);
    throw DuplicateKeyException(message);
  }
  _meta[typeid(prototype)].name = ClassNameOf(prototype);
}

EventBus::Dispatchable& EventBus::Find(const std::type_info& type) {
  const auto found = _meta.find(type);
  if (found == _meta.end())
    throw KeyNotFoundException(Format("The bus has no event {0}.", FullNameFrom(RawNameOf(type))));
  return found->second;
}

// Listeners that have ended go at the next event. Where none comes, they go each time that their number has doubled.
void EventBus::Add(const std::type_info& type, Listener listener, Handler handler) {
  auto& dispatchable = Find(type);
  auto& entries = dispatchable.entries;
  // With 4 entries of which 3 have ended, 1 stays and the new one makes 2. While a Call runs
  // nothing is erased, as its iterator may point at such an entry.
  if (dispatchable.calls == 0 && std::has_single_bit(entries.size()))
    entries.remove_if([](const Entry& entry) { return !entry.listener.Lock(); });
  entries.push_back({std::move(listener), std::move(handler)});
}

void EventBus::Remove(const std::type_info& type, const Object* listener) { Remove(Find(type), listener); }

void EventBus::RemoveFromAll(const Object* listener) {
  for (auto& [type, dispatchable] : _meta) Remove(dispatchable, listener);
}

void EventBus::Remove(Dispatchable& dispatchable, const Object* listener) {
  const auto matches = [&](const Entry& entry) { return !listener || entry.listener.Is(listener); };
  if (dispatchable.calls == 0) {
    dispatchable.entries.remove_if(matches);
    return;
  }
  for (auto& entry : dispatchable.entries)  // one of them is running: Call drops them later
    if (matches(entry)) entry.listener = {};
}

void* EventBus::Take(const std::type_info& type, PooledEvent (*make)()) {
  auto& [name, entries, calls, ready, busy] = Find(type);
  const std::lock_guard lock(_poolMutex);
  // The event freed last is taken first, and a new one is made only when none is ready.
  if (ready.empty()) ready.push_back(make());
  busy.push_back(std::move(ready.back()));
  ready.pop_back();
  return busy.back().address.get();
}

void EventBus::Free(Dispatchable& dispatchable, const void* event) {
  const std::lock_guard lock(_poolMutex);
  auto& busy = dispatchable.busy;
  const auto found = std::ranges::find_if(busy, [&](const PooledEvent& other) { return other.address.get() == event; });
  // An event that didn't come from Take, or was freed already, is left alone.
  if (found == busy.end()) return;
  // Off the busy list before Reset, which may take another event and so change that list. It
  // becomes ready only after Reset, so it can't be handed out half cleared.
  auto pooled = std::move(*found);
  busy.erase(found);
  pooled.event->Reset();
  dispatchable.ready.push_back(std::move(pooled));
}

Task<> EventBus::Raise(const std::type_info* type, void* event) {
  auto& dispatchable = Find(*type);
  // An event raised by a handler finds the spare list empty and uses one of its own.
  auto running = std::exchange(_spareList, {});
  Call(dispatchable, event, running);
  // Waits for all tasks, failed or not, before the event is freed, since they may still read it.
  for (const auto& task : running) co_await task.Ended();
  Free(dispatchable, event);
  for (const auto& task : running) co_await task;  // raises the first failure
  // Keeps the capacity. After a failure this isn't reached, and the next event starts with a new
  // list.
  running.clear();
  _spareList = std::move(running);
}

void EventBus::Call(Dispatchable& dispatchable, void* event, std::vector<Task<>>& running) {
  auto& [name, entries, calls, ready, busy] = dispatchable;
  ++calls;
  // Goes from the back, so handlers that are added meanwhile lie behind and miss this event.
  for (auto at = entries.end(); at != entries.begin();) {
    --at;
    const auto listener = at->listener.Lock();
    if (!listener) {
      if (calls == 1) at = entries.erase(at);
      continue;
    }
    try {
      if (auto task = at->handler(event)) running.push_back(std::move(task));
    } catch (...) {
      // A handler that throws at once is logged and the others still run. A failure inside a task
      // reaches the raiser instead.
      s_log.Error(std::current_exception(), "Exception during invokation of handler for {0}", name);
    }
  }
  --calls;
}

}  // namespace game::detail
