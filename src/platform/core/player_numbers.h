// Whatever shows a player a number writes it with FormatForPlayer, TranslateWith or ToShortString: 1234.5 as "{0:N1}"
// is "1,234.5" in English and "1.234,5" in German.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "platform/core/format.h"
#include "platform/core/number_signs.h"

namespace game {

// Those of the player's language, which the localisation sets.
NumberSigns& SignsForPlayer();

std::string FormatForPlayerSpan(std::string_view text, std::span<const FormatArgument> arguments);

template <class... T>
std::string FormatForPlayer(std::string_view text, const T&... arguments) {
  const FormatArgument all[] = {FormatArgument(arguments)...};
  return FormatForPlayerSpan(text, all);
}

}  // namespace game
