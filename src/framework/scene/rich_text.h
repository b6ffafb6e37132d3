// Colours and tags in texts.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/scene/math.h"

namespace game {

// "ff8000"; with the opacity "ff8000ff".
std::string ToHex(const Color& color, bool includeAlpha = false);

// The text in the tags that show it bold and coloured.
std::string ToBoldWithColor(std::string_view text, const Color& color);
std::vector<std::string>& ToBoldWithColor(std::vector<std::string>& texts, const Color& color);  // each, in its place

// Without whatever stands in angle brackets within one line.
std::string StripRichTextTags(std::string_view input);

}  // namespace game
