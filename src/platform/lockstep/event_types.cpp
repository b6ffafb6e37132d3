/*
 * Keeps the table of event types and the way back from type index to id, with -1 for none.
 */
#include "platform/lockstep/event_types.h"

#include "platform/core/errors.h"

namespace game::lockstep {

Type EventTypes::TypeOf(std::int32_t id) const {
  if (id < 0 || id >= Count()) throw ArgumentOutOfRangeException("eventID");
  return _types[static_cast<std::size_t>(id)].type;
}

std::int32_t EventTypes::ParentOf(std::int32_t id) const {
  return id >= 0 && id < Count() ? _types[static_cast<std::size_t>(id)].parent : -1;
}

std::int32_t EventTypes::IdOf(std::uint32_t typeIndex) const {
  const auto id = typeIndex < _ids.size() ? _ids[typeIndex] : -1;
  if (id < 0) throw InvalidOperationException("The event isn't in the list of events.");
  return id;
}

void EventTypes::Add(Type type, std::uint32_t typeIndex, std::int32_t parent) {
  // Type indices that are never added keep -1, by which IdOf knows them.
  _ids.resize(detail::TypeCount(), -1);
  // Taken before the entry is pushed, the count is the new entry's id.
  _ids[typeIndex] = Count();
  _types.push_back({type, typeIndex, parent});
}

}  // namespace game::lockstep
