// The event types of a game: ids from 0 in the order of the list, bases before what derives from them.
#pragma once

#include <array>
#include <cstdint>
#include <type_traits>
#include <vector>

#include "platform/core/type.h"
#include "platform/lockstep/event.h"
#include "platform/lockstep/type_index.h"
#include "platform/lockstep/values.h"

namespace game::lockstep {

class EventTypes {
 public:
  EventTypes() = default;
  template <class... E>
  static EventTypes Of() {
    static_assert((Plain<E> && ...), "events are plain values; see Plain");
    EventTypes types;
    (types.Add(Type::Of<E>(), detail::kTypeIndex<E>, ParentIn<E, E...>()), ...);
    return types;
  }

  std::int32_t Count() const { return static_cast<std::int32_t>(_types.size()); }
  Type TypeOf(std::int32_t id) const;            // raises an error for an id that isn't one
  std::int32_t ParentOf(std::int32_t id) const;  // -1 for none
  std::uint32_t TypeIndexOf(std::int32_t id) const { return _types[static_cast<std::size_t>(id)].typeIndex; }
  std::int32_t IdOf(std::uint32_t typeIndex) const;  // raises an error for a type that isn't in the list

 private:
  // The last one in the list that it derives from.
  template <class E, class... All>
  static constexpr std::int32_t ParentIn() {
    std::int32_t parent = -1;
    std::int32_t id = 0;
    ((parent = std::is_base_of_v<All, E> && !std::is_same_v<All, E> ? id : parent, ++id), ...);
    return parent;
  }
  void Add(Type type, std::uint32_t typeIndex, std::int32_t parent);

  struct Entry {
    Type type;
    std::uint32_t typeIndex;
    std::int32_t parent;
  };
  std::vector<Entry> _types;
  std::vector<std::int32_t> _ids;  // by type index
};

}  // namespace game::lockstep
