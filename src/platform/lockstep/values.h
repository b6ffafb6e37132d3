// Plain values that components, commands and events hold.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>

namespace game::lockstep {

// Names an entity, also after it has gone: then nothing is found under it. A default one names no entity.
struct EntityRef {
  std::int32_t index = 0;
  std::int32_t version = 0;

  // For data that is written before the entities exist: the map's entities are numbered from 1. Turned into a real
  // reference when a component is made from the data.
  static constexpr EntityRef OnMap(std::int32_t number) { return {number, number > 0 ? -1 : 0}; }
  // "3" is the map's third entity, "0" an empty reference.
  static EntityRef Parse(std::string_view text);

  explicit constexpr operator bool() const { return version != 0; }
  friend constexpr bool operator==(EntityRef, EntityRef) = default;
};

constexpr std::int32_t kMostPlayers = 64;

// Names a player of the battle; a default one names none.
class PlayerRef {
 public:
  constexpr PlayerRef() = default;
  explicit constexpr PlayerRef(std::int32_t index) : _number(index + 1) {}
  static PlayerRef Parse(std::string_view text);

  constexpr std::int32_t Index() const { return _number - 1; }  // -1 for none

  explicit constexpr operator bool() const { return _number != 0; }
  friend constexpr bool operator==(PlayerRef, PlayerRef) = default;

 private:
  std::int32_t _number = 0;
};

// Truth that fills 32 bits, so that records have no gaps.
class Bool32 {
 public:
  constexpr Bool32(bool value = false) : _value(value) {}  // NOLINT: stands for bool everywhere
  static Bool32 Parse(std::string_view text);
  constexpr operator bool() const { return _value != 0; }  // NOLINT

 private:
  std::int32_t _value;
};

// Types that a frame may hold: their bytes are the value. They are copied, compared and hashed as they lie, so there
// are no pointers' targets, no gaps between fields and no floating-point numbers. Against gaps: put large fields first,
// use Bool32, or fill up with a field `std::int32_t reserved = 0`.
template <class T>
concept Plain = std::is_trivially_copyable_v<T> && (std::is_empty_v<T> || std::has_unique_object_representations_v<T>);

std::string ToString(EntityRef value);
std::string ToString(PlayerRef value);
std::string ToString(Bool32 value);

}  // namespace game::lockstep
