/*
 * Keeps a table from event class to the triggers waiting for it, and hands each fired event to
 * them. Subscribe first tries the trigger on its own start event and stores it only if that
 * doesn't match. Fire asks HasTriggers and then Dispatch, which calls CheckEvent on the triggers
 * still alive. The table is shared static state without a lock, so its calls belong on one thread.
 */
#include "services/guidance/game_triggers.h"

#include <algorithm>
#include <unordered_map>

#include "meta/needs/need_event_sender.h"
#include "platform/core/fields.h"

namespace game {
namespace {

using WeakTriggers = std::vector<std::weak_ptr<GameTrigger>>;

// Weak entries leave ownership with the subscriber: dropping the last shared_ptr ends a
// subscription without Unsubscribe. One trigger can stand in a list several times and is then
// called once for each entry.
std::unordered_map<std::type_index, WeakTriggers> s_weakSubscriptions;

}  // namespace

void ReportButtonClick(UIElementId elementId) {
  NeedEventSender::SendNeedEvent(simulation::NeedType::ButtonClicked, NeedParam{static_cast<std::int32_t>(elementId)});
  GameTriggersManager::Fire(ButtonClicked{elementId});
}

// The event class isn't among the fields, since it is fixed by the constructor.
void GameTrigger::Visit(Fields& fields) { fields("InvertResult", InvertResult); }

bool GameTrigger::CheckEvent(const std::any& event) {
  // An empty event fails before inversion is looked at, so an inverted trigger without a start
  // event doesn't match when it is subscribed.
  if (!event.has_value() || (_eventType == event.type()) == InvertResult) return false;
  CallHandlers(event);
  return true;
}

void GameTrigger::CallHandlers(const std::any& event) const {
  for (const auto& handler : std::vector(_handlers)) handler(event);  // a copy, because a handler may add others
}

void GameTriggersManager::Subscribe(const std::shared_ptr<GameTrigger>& trigger) {
  if (!trigger->CheckOnStart()) s_weakSubscriptions[trigger->EventType()].push_back(trigger);
}

void GameTriggersManager::Unsubscribe(const GameTrigger& trigger) {
  auto& triggers = s_weakSubscriptions[trigger.EventType()];
  // Searches from the back, so the newest entry goes first. An expired entry locks to null and
  // can't equal the address.
  const auto last = std::find_if(triggers.rbegin(), triggers.rend(),
                                 [&](const auto& entry) { return entry.lock().get() == &trigger; });
  // base() of a reverse iterator points one past its element, hence the std::next. In [a, b, a]
  // the match for a is the last entry, and std::next(last).base() is begin + 2, that very entry.
  if (last != triggers.rend()) triggers.erase(std::next(last).base());
}

bool GameTriggersManager::HasTriggers(std::type_index eventType) {
  const auto found = s_weakSubscriptions.find(eventType);
  // A list emptied by Unsubscribe or Dispatch stays in the map, so finding the key isn't enough.
  return found != s_weakSubscriptions.end() && !found->second.empty();
}

void GameTriggersManager::Dispatch(const std::any& event) {
  static WeakTriggers s_spare;  // keeps its memory from one event to the next
  // The reference outlives handlers that subscribe to new event classes: a rehash of unordered_map
  // doesn't move its elements.
  auto& triggers = s_weakSubscriptions[event.type()];
  // Takes the buffer away while handlers run. An event fired by a handler finds s_spare empty and
  // fills a list of its own, so it can't overwrite the one being walked here.
  auto snapshot = std::move(s_spare);
  snapshot.assign(triggers.begin(), triggers.end());
  // Walking the copy means that a trigger subscribed by a handler waits for the next event, and
  // one unsubscribed by a handler still gets this one if it is alive. The lock keeps a trigger
  // alive until its handlers return.
  for (const auto& entry : snapshot)
    if (const auto trigger = entry.lock()) trigger->CheckEvent(event);
  std::erase_if(triggers, [](const auto& entry) { return entry.expired(); });
  // Drops the weak references but keeps the capacity for the next event.
  snapshot.clear();
  s_spare = std::move(snapshot);
}

}  // namespace game
