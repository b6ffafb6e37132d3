/*
 * Writes colours as hexadecimal digits, wraps texts in bold and colour tags, and takes tags out
 * again.
 */
#include "framework/scene/rich_text.h"

#include <algorithm>
#include <cmath>

#include "platform/core/format.h"

namespace game {
namespace {

// Clamping keeps each channel at two digits. Halves go to the even number by default: 0.5 gives
// 127.5, then 128, which is "80".
int ToByte(float channel) { return static_cast<int>(std::nearbyint(std::clamp(channel, 0.0f, 1.0f) * 255)); }

}  // namespace

std::string ToHex(const Color& color, bool includeAlpha) {
  return Format(includeAlpha ? "{0:x2}{1:x2}{2:x2}{3:x2}" : "{0:x2}{1:x2}{2:x2}", ToByte(color.r), ToByte(color.g),
                ToByte(color.b), ToByte(color.a));
}

std::string ToBoldWithColor(std::string_view text, const Color& color) {
  return Format("<b><color=#{0:X2}{1:X2}{2:X2}>{3}</color></b>", ToByte(color.r), ToByte(color.g), ToByte(color.b),
                text);
}

std::vector<std::string>& ToBoldWithColor(std::vector<std::string>& texts, const Color& color) {
  for (auto& text : texts) text = ToBoldWithColor(text, color);
  return texts;
}

std::string StripRichTextTags(std::string_view input) {
  std::string plain;
  auto tag = std::string::npos;  // where the open one begins
  for (const char c : input) {
    // Only the first '<' opens a tag. In "a<<b>>c" it is at 1, so the first '>' cuts back to "a"
    // and the second stays: "a>c". A line break forgets the open tag and keeps its text.
    if (c == '<' && tag == std::string::npos) tag = plain.size();
    plain += c;
    if (c == '>' && tag != std::string::npos) plain.resize(tag);
    if (c == '>' || c == '\n') tag = std::string::npos;
  }
  return plain;
}

}  // namespace game
