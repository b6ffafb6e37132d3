/*
 * Turns text from data into short strings of checked length and ids into hashes. The constructor
 * and Parse of QString30 both measure the text with FittingBytes before it is stored. They differ
 * in the exception for a text that is too long.
 */
#include "simulation/model/values.h"

#include <algorithm>
#include <charconv>

#include "platform/core/errors.h"
#include "platform/core/fields.h"
#include "platform/core/id_hash.h"

namespace game::simulation {
namespace {

constexpr int kMostUnits = 14;

// The bytes of the units that fit. What takes four bytes takes two units.
std::size_t FittingBytes(std::string_view text) {
  std::size_t at = 0;
  for (int units = 0; at < text.size() && text[at] != 0;) {
    const auto first = static_cast<unsigned char>(text[at]);
    // The first byte of a UTF-8 character tells how many bytes it has.
    const std::size_t bytes = first >= 0xF0 ? 4 : first >= 0xE0 ? 3 : first >= 0xC0 ? 2 : 1;
    units += bytes == 4 ? 2 : 1;
    // A character cut off by the end of the text stops the count too, so such a text is refused.
    if (units > kMostUnits || bytes > text.size() - at) break;
    at += bytes;
  }
  return at;
}

}  // namespace

QString30::QString30(std::string_view text) {
  if (FittingBytes(text) < text.size()) throw ArgumentException("String is too long", "str");
  // Fourteen units take at most 14 * 3 = 42 bytes, so the 48 bytes always keep a closing zero.
  std::ranges::copy(text, _text.begin());
}

QString30 QString30::Parse(std::string_view text) {
  if (FittingBytes(text) < text.size()) throw FormatException("String is too long.");
  return text;
}

IdHashcode IdHashcode::Parse(std::string_view id) {
  std::int32_t number = 0;
  const auto [end, error] = std::from_chars(id.data(), id.data() + id.size(), number);
  // Text that is a number throughout is taken as the hash itself: "12" gives 12, while "12a" is
  // hashed.
  const bool isNumber = !id.empty() && error == std::errc() && end == id.data() + id.size();
  return {isNumber || id.empty() ? number : IdHash(id)};
}

void MetaConnector::Visit(Fields& fields) {
  fields("id", id);
  idHashcode = id.empty() ? 0 : IdHash(id);
}

}  // namespace game::simulation
