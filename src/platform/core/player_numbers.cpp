/*
 * Formats numbers with one set of signs for the whole program, which is changed through the
 * reference that SignsForPlayer returns.
 */
#include "platform/core/player_numbers.h"

namespace game {

NumberSigns& SignsForPlayer() {
  // Never destroyed, so static objects can still format numbers at exit.
  static auto& signs = *new NumberSigns;
  return signs;
}

std::string FormatForPlayerSpan(std::string_view text, std::span<const FormatArgument> arguments) {
  return FormatSpan(text, arguments, SignsForPlayer());
}

}  // namespace game
