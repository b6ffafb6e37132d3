// Texts as players see them.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "platform/core/format.h"

namespace game {

// A count in little space: "9999", "12.3K", "2.51M". Cut, not rounded: nobody sees more than there is.
std::string ToShortString(std::int64_t value);

// For templates that come from outside, translations above all: none, and an error in the log, when the template is
// blank or doesn't fit its arguments.
std::optional<std::string> TryFormat(std::string_view format, std::span<const FormatArgument> arguments);

template <class... T>
std::string FormatOrEmpty(std::string_view format, const T&... arguments) {
  const std::initializer_list<FormatArgument> all = {FormatArgument(arguments)...};
  return TryFormat(format, all).value_or("");
}

// A placeholder such as "Player4711", other than the given one.
std::string GetRandomPlayerName(std::string_view playerName);

}  // namespace game
