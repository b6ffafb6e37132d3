// Texts as players see them.
#pragma once

#include <concepts>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "platform/core/format.h"

namespace game {

// A count in little space: "9999", "12.3K", "2.51M". Cut, not rounded: nobody sees more than there is.
std::string ToShortString(std::int64_t value);
template <std::floating_point T>
std::string ToShortString(T value) {
  constexpr auto kEnd = static_cast<T>(0x1p63);  // what no whole number holds counts as the smallest
  return ToShortString(value >= -kEnd && value < kEnd ? static_cast<std::int64_t>(value) : INT64_MIN);
}

// How long all platforms agree that a text is: in units of UTF-16.
int Utf16Length(std::string_view text);

// Whether there is more in it than white space, of whatever script.
bool HasValue(std::string_view text);

enum class StringComparison : std::uint8_t { Ordinal, OrdinalIgnoreCase };
bool Contains(std::string_view source, std::string_view toCheck, StringComparison comparison);

// For templates that come from outside, translations above all: nullopt, and an error in the log, when the template is
// blank or doesn't fit its arguments.
std::optional<std::string> TryFormatSpan(std::string_view format, std::span<const FormatArgument> arguments);

template <class... T>
std::optional<std::string> TryFormat(std::string_view format, const T&... arguments) {
  const std::initializer_list<FormatArgument> all = {FormatArgument(arguments)...};
  return TryFormatSpan(format, all);
}

template <class... T>
std::string FormatOrEmpty(std::string_view format, const T&... arguments) {
  return TryFormat(format, arguments...).value_or("");
}

// Another player's name, made fit for one line: without line ends and other control characters, and cut at a length
// that no honest name has. The label must not be a rich one.
std::string ToPlainName(std::string_view name);

// A placeholder such as "Player4711", other than the given one.
std::string GetRandomPlayerName(std::string_view playerName);

}  // namespace game
