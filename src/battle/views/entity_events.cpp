/*
 * Keeps every listener in shared static tables: entity events in 512 buckets by entity index,
 * frame updates in one list. Clearing only raises a generation number; the entries it kills are
 * skipped from then on, and erased when their list is next pruned.
 */
#include "battle/views/entity_events.h"

#include <array>
#include <vector>

#include "platform/core/call_safely.h"
#include "platform/tasks/frame_loop.h"

namespace game::views {

struct EntityEvents::Entry {
  EntityRef subject;
  Route route;
  Handler handler;
  Ref<Component> owner;
  const EntityEvents* events;  // lives as long as the owner
  std::uint32_t generation;

  // The owner is tested first because events points into it. An entry added in generation 0 is
  // dead once Clear has made it 1.
  bool IsDead() const { return !owner || events->_generation != generation; }
};

struct EntityEvents::Tables {
  using List = std::vector<Entry>;

  static Tables& Get() {
    static Tables s_tables;
    return s_tables;
  }

  // Entities 5 and 517 share bucket 5, so Call compares the whole subject.
  List& ListOf(EntityRef subject) { return bySubject[static_cast<std::size_t>(subject.index) % bySubject.size()]; }

  void Prune(List& list) const {
    // Erasing would shift the indices that Call is using.
    if (&list != walked) std::erase_if(list, [](const Entry& entry) { return entry.IsDead(); });
  }

  // Handlers may add entries, which aren't called before the next time.
  void Call(List& list, EntityRef subject, Route route, void* argument, std::size_t from = 0) {
    const auto* const outer = std::exchange(walked, &list);
    for (std::size_t i = from, count = list.size(); i < count; ++i) {
      const auto& entry = list[i];
      if (entry.route != route || entry.subject != subject || entry.IsDead()) continue;
      // The handler may grow the list and move its storage, so entry isn't used after the call.
      CallSafely([&] { entry.handler(*entry.owner, argument); });
    }
    walked = outer;
  }

  std::array<List, 512> bySubject;
  List updates;
  const List* walked = nullptr;

  std::size_t known = 0;  // the updates that have been called before
  std::int32_t tick = 0;
  bool isUpdateDue = false;
  float secondsSinceUpdate = 0;
};

void EntityEvents::Add(EntityRef subject, Route route, Handler handler) {
  auto& tables = Tables::Get();
  auto& list = tables.ListOf(subject);
  // Buckets are pruned nowhere else.
  tables.Prune(list);
  list.push_back({subject, route, handler, _owner, this, _generation});
}

void EntityEvents::AddUpdate(Handler handler) {
  Tables::Get().updates.push_back({{}, nullptr, handler, _owner, this, _generation});
}

void EntityEvents::Deliver(EntityRef subject, Route route, void* event) {
  auto& tables = Tables::Get();
  tables.Call(tables.ListOf(subject), subject, route, event);
}

// The frame after a tick shows it, because the one with the tick has enough to do. New handlers don't wait.
void EntityEvents::Update(Session& game) {
  auto& tables = Tables::Get();
  // If the tick changes in frame A, isDue is still false there, and true in frame B.
  const auto tick = game.PredictedFrame().Number();
  const bool hasTick = std::exchange(tables.tick, tick) != tick;
  const bool isDue = std::exchange(tables.isUpdateDue, hasTick || game.IsPaused() || game.IsStalling());
  tables.secondsSinceUpdate += GameTime::Delta();
  // Pruning shifts indices, so it waits for a frame that starts at 0. With 10 known and 2 new
  // updates, other frames call only entries 10 and 11.
  if (isDue) tables.Prune(tables.updates);
  const auto count = tables.updates.size();
  tables.Call(tables.updates, {}, nullptr, &game, isDue ? 0 : tables.known);
  tables.known = count;
  // Reset after the calls, so that handlers can read the time that has passed.
  if (isDue) tables.secondsSinceUpdate = 0;
}

void EntityEvents::UpdateSoon() { Tables::Get().isUpdateDue = true; }

float EntityEvents::SecondsSinceUpdate() { return Tables::Get().secondsSinceUpdate; }

}  // namespace game::views
