#include "framework/scene/rich_text.h"

#include <algorithm>
#include <cmath>

#include "platform/core/format.h"

namespace game {
namespace {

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

}  // namespace game
