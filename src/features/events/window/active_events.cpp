/*
 * Picks the running events out of the player's profile, sorts them by priority and groups them
 * into tabs. The grouping starts from the filtered and sorted list, and the comparer both orders
 * the tabs and decides which categories share one. The helpers at the end find single events and
 * build a check whether an event is still in the same round. The getter fetches configuration and
 * profile anew in each call instead of keeping them.
 */
#include "features/events/window/active_events.h"

#include <algorithm>
#include <iterator>

#include "framework/utils/display_text.h"
#include "framework/utils/stable_sort.h"
#include "meta/server/meta_server.h"
#include "platform/core/text.h"

namespace game::events {
namespace {

using Mode = InGameEventsUIWindowMode;
using EventType = protomodel::events::InGameEventType;

// An event that only a later version can show, or whose details are gone, would keep the player from all others.
bool HasPage(std::string_view id, EventType type, const Config& config) {
  switch (type) {
    case EventType::Gacha: return config.gachaEvents.Find(id) != nullptr;
    case EventType::Sprint: return config.sprintEvents.Find(id) != nullptr;
    case EventType::Draw: return config.eventsCollection.OrEmpty().draws.Find(id) != nullptr;
    default: return false;
  }
}

bool IsListedIn(Mode mode, EventType type) {
  switch (mode) {
    case Mode::Gacha: return type == EventType::Gacha;
    // Takes gacha events too, so these are listed under both Gacha and Other.
    case Mode::Other: return type != EventType::Draw;
    case Mode::Draw: return type == EventType::Draw;
  }
  return false;
}

std::ptrdiff_t PlaceOf(std::string_view category) {
  // The result is an index into this list, found without regard to case: "masteries" gives 1. An
  // unknown category gives 4, one past the end, and so sorts last.
  constexpr std::string_view kOrder[] = {"Units", "Masteries", "Officers", "Elite"};
  return std::ranges::find_if(kOrder, [&](std::string_view known) { return EqualIgnoringCase(known, category); }) -
         std::begin(kOrder);
}

}  // namespace

bool TabComparer::operator()(std::string_view left, std::string_view right) const {
  // Two unknown categories both give 4, so neither is less and the map takes them for the same
  // key.
  return PlaceOf(left) < PlaceOf(right);
}

Events ActiveEventsGetter::GetActiveEvents(InGameEventsUIWindowMode mode) const {
  Events events;
  const auto config = _getConfig();
  const auto profile = _getProfile();
  if (!config || !profile) return events;
  for (const auto& event : profile->eventsCollection.OrEmpty().activeEvents) {
    const auto& eventConfig = config->events.Get(event->id);
    // The null check has to come first, as the other conditions read eventConfig. It also lets the
    // sorting below use At for each event that is left.
    if (eventConfig && IsListedIn(mode, eventConfig->type) && HasPage(event->id, eventConfig->type, *config) &&
        event->IsActive() && event->TimeRemaining() > TimeSpan::zero())
      events.push_back(event.Hold());
  }
  // Negated to put the highest first: 5, 20, 10 become 20, 10, 5. It is widened before that,
  // because the lowest 32-bit value has no positive counterpart. Equal priorities keep the
  // profile's order.
  StableSortBy(events, [&](const EventPtr& event) { return -std::int64_t{config->events.At(event->id)->priority}; });
  return events;
}

// The profile's order decides how a tab is called whose events name it differently.
EventsByTab ActiveEventsGetter::GetCategorizedEvents(InGameEventsUIWindowMode mode) const {
  EventsByTab tabs;
  const auto active = GetActiveEvents(mode);
  // Also returns when there was no configuration or profile, before both are dereferenced below.
  if (active.empty()) return tabs;
  const auto config = _getConfig();
  const auto categoryOf = [&](const EventPtr& event) { return GetCategoryName(*config->events.At(event->id)); };
  const auto profile = _getProfile();
  // This pass only creates the tabs. A key that is already there keeps its name, so "Foo" followed
  // by "Bar", both unknown, gives one tab called "Foo".
  for (const auto& event : profile->eventsCollection->activeEvents)
    if (const auto found = std::ranges::find(active, event->id, [](const EventPtr& one) { return one->id; });
        found != active.end())
      tabs.try_emplace(categoryOf(*found));
  // Fills the tabs by priority. The lookup succeeds because the pass above has made a tab for each
  // active event's category.
  for (const auto& event : active) tabs.find(categoryOf(event))->second.push_back(event);
  return tabs;
}

std::string ActiveEventsGetter::GetCategoryName(const InGameEventConfig& eventConfig) {
  return HasValue(eventConfig.category) ? std::string(eventConfig.category) : InGameEvent::kDefaultTabName;
}

EventPtr InGameEventUtils::TryFindFirstSuitableEventPrioritized(const Events& events, const Config& config) {
  EventPtr best;
  int priority = 0;
  for (const auto& event : events) {
    const auto& eventConfig = config.events.Get(event->id);
    // The first event with a configuration is taken without comparing, so a negative priority can
    // win too. After that only a higher one replaces it.
    if (!eventConfig || (best && eventConfig->priority <= priority)) continue;
    best = event;
    priority = eventConfig->priority;
  }
  return best;
}

EventPtr InGameEventUtils::TryFindActiveEventById(const Profile& profile, std::string_view id) {
  for (const auto& event : profile.eventsCollection.OrEmpty().activeEvents)
    if (event->id == id) return event.Hold();
  return nullptr;
}

std::function<bool()> InGameEventUtils::StaysOn(const std::string& id) {
  const auto shown = TryFindActiveEventById(*MetaServer::Profile(), id);
  // The id can return for another round, which the start time tells apart. The profile is read at
  // each call, so the check follows later changes.
  return [id, start = shown ? shown->startTime : 0] {
    const auto event = TryFindActiveEventById(*MetaServer::Profile(), id);
    return event && event->startTime == start && event->IsActive();
  };
}

}  // namespace game::events
