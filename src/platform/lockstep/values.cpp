/*
 * Converts references and truth values to text and back, with one strict parser for the numbers.
 */
#include "platform/lockstep/values.h"

#include <charconv>

#include "platform/core/errors.h"

namespace game::lockstep {
namespace {

std::int32_t ParseNumber(std::string_view text) {
  std::int32_t number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  // from_chars stops at the first foreign character, so the end must match too: "3x" is refused,
  // as are "", "-1" and numbers too large for 32 bits.
  if (error != std::errc() || end != text.data() + text.size() || number < 0)
    throw FormatException("\"" + std::string(text) + "\" is no number.");
  return number;
}

}  // namespace

EntityRef EntityRef::Parse(std::string_view text) { return OnMap(ParseNumber(text)); }

// Text counts players from 1: "1" has index 0, while "0" has index -1 and names none.
PlayerRef PlayerRef::Parse(std::string_view text) { return PlayerRef(ParseNumber(text) - 1); }

Bool32 Bool32::Parse(std::string_view text) {
  if (text != "true" && text != "false")
    throw FormatException("\"" + std::string(text) + "\" is neither true nor false.");
  return text == "true";
}

std::string ToString(EntityRef value) {
  if (!value) return "none";
  // {3, -1} reads "3 on the map", {0, 1} reads "0.1".
  return std::to_string(value.index) + (value.version < 0 ? " on the map" : "." + std::to_string(value.version));
}

std::string ToString(PlayerRef value) { return std::to_string(value.Index() + 1); }

std::string ToString(Bool32 value) { return value ? "true" : "false"; }

}  // namespace game::lockstep
