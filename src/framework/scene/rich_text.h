// Colours in texts.
#pragma once

#include <string>
#include <string_view>

#include "platform/scene/math.h"

namespace game {

// "ff8000"; with the opacity "ff8000ff".
std::string ToHex(const Color& color, bool includeAlpha = false);

// The text in the tags that show it bold and coloured.
std::string ToBoldWithColor(std::string_view text, const Color& color);

}  // namespace game
