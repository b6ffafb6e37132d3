// Comparisons of what a battle measures with a number of the configuration, which stands on the right.
#pragma once

#include <cstdint>

namespace game::simulation {

enum class Comparison : std::int32_t { Equal, Greater, GreaterOrEqual, Less, LessOrEqual };

constexpr bool IsDefined(Comparison comparison) {
  return Comparison::Equal <= comparison && comparison <= Comparison::LessOrEqual;
}

// No for a comparison that isn't defined.
template <class T>
constexpr bool Compare(T measured, Comparison comparison, T configured) {
  switch (comparison) {
    case Comparison::Equal: return measured == configured;
    case Comparison::Greater: return measured > configured;
    case Comparison::GreaterOrEqual: return measured >= configured;
    case Comparison::Less: return measured < configured;
    case Comparison::LessOrEqual: return measured <= configured;
  }
  return false;
}

}  // namespace game::simulation
