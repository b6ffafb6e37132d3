// Enumerations as names and as flags.
#pragma once

#include <string_view>
#include <type_traits>

#include "platform/core/format.h"

namespace game {

// Raises an ArgumentException for a name that the enumeration doesn't have.
template <class T>
T ToEnumValue(std::string_view text, bool ignoreCase = false) {
  if (const auto value = ParseEnum<T>(text, ignoreCase)) return *value;
  throw ArgumentException(Format("Requested value '{0}' was not found.", text), "text");
}

// Whether they have any flag in common.
template <class T>
  requires std::is_enum_v<T>
constexpr bool HasFlagNoBoxing(T lhs, T rhs) {
  using Bits = std::underlying_type_t<T>;
  return (static_cast<Bits>(lhs) & static_cast<Bits>(rhs)) != 0;
}

}  // namespace game
