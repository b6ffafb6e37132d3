// Numbers in texts as a language writes them.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "platform/core/format.h"

namespace game {

// The signs before a number's decimals, and between its thousands.
struct NumberSigns {
  std::string decimal = ".";
  std::string thousands = ",";
};

// As FormatSpan without signs, which writes numbers the same way for everybody.
std::string FormatSpan(std::string_view text, std::span<const FormatArgument> arguments, const NumberSigns& signs);

}  // namespace game
