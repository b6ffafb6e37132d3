// Enumerations whose values are combined. One becomes such by `constexpr bool IsFlags(MyEnum) { return true; }`.
#pragma once

#include <type_traits>

namespace game::simulation {

template <class E>
concept Flags = std::is_enum_v<E> && requires(E value) { IsFlags(value); };

template <Flags E>
constexpr E operator|(E a, E b) {
  using Number = std::underlying_type_t<E>;
  return static_cast<E>(static_cast<Number>(a) | static_cast<Number>(b));
}
template <Flags E>
constexpr E operator&(E a, E b) {
  using Number = std::underlying_type_t<E>;
  return static_cast<E>(static_cast<Number>(a) & static_cast<Number>(b));
}
template <Flags E>
constexpr E operator~(E a) {
  return static_cast<E>(~static_cast<std::underlying_type_t<E>>(a));
}

// Whether the set holds at least one of the flags.
template <Flags E>
constexpr bool HasAny(E set, E flags) {
  return (set & flags) != E{};
}

}  // namespace game::simulation
