/*
 * Turns texts into enumerator values and back, in one place for all enumerations, which hand in
 * their names as an EnumNames. Both directions search the listed pairs first, then the row, where
 * a name's place is its value, then the far names, whose values follow from their places.
 */
#include "platform/core/enum_names.h"

#include <algorithm>

#include "platform/core/errors.h"
#include "platform/core/text.h"

namespace game::detail {
namespace {

// The order matches FarEnumeratorNames: place 0 is -1, place 1 is 1 << 7 = 128, place 2 is 256.
// The shift is unsigned because place 57 of a 64-bit enumeration reaches bit 63.
long long ValueOfFar(std::size_t place) { return place == 0 ? -1 : static_cast<long long>(1ULL << (place + 6)); }

std::optional<long long> FindEnumerator(const EnumNames& names, std::string_view name, bool ignoreCase) {
  // Values without an enumerator have empty names in the row, so an empty text would match the
  // first gap.
  if (name.empty()) return std::nullopt;
  const auto isIt = [&](std::string_view other) { return ignoreCase ? EqualIgnoringCase(other, name) : other == name; };
  for (const auto& one : names.listed)
    if (isIt(one.name)) return one.value;
  for (std::size_t i = 0; i < names.row.size(); ++i)
    if (isIt(names.row[i])) return static_cast<long long>(i);
  for (std::size_t i = 0; i < names.far.size(); ++i)
    if (isIt(names.far[i])) return ValueOfFar(i);
  return std::nullopt;
}

std::string_view NameOf(const EnumNames& names, long long value) {
  const auto listed = std::ranges::find(names.listed, value, &Enumerator::value);
  if (listed != names.listed.end()) return listed->name;
  if (value >= 0 && static_cast<std::size_t>(value) < names.row.size())
    return names.row[static_cast<std::size_t>(value)];
  for (std::size_t i = 0; i < names.far.size(); ++i)
    if (ValueOfFar(i) == value) return names.far[i];
  return {};
}

}  // namespace

std::optional<long long> FindEnumerators(const EnumNames& names, std::string_view text, bool ignoreCase) {
  long long all = 0;
  // Splits at ", " and joins the values by OR: names for 1 and 4 give 5. One unknown or empty
  // part, as after a trailing ", ", fails the whole text.
  for (;;) {
    const auto end = text.find(", ");
    const auto value = FindEnumerator(names, text.substr(0, end), ignoreCase);
    if (!value) return std::nullopt;
    all |= *value;
    if (end == std::string_view::npos) return all;
    text.remove_prefix(end + 2);
  }
}

long long RequireEnumerators(const EnumNames& names, std::string_view text) {
  const auto value = FindEnumerators(names, text, true);
  if (!value) throw FormatException("There is no enumerator \"" + std::string(text) + "\".");
  return *value;
}

std::string EnumeratorText(const EnumNames& names, long long value) {
  const auto name = NameOf(names, value);
  return name.empty() ? std::to_string(value) : std::string(name);
}

}  // namespace game::detail
