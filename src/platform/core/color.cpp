/*
 * Writes a colour as two lower-case hex digits a channel, clamped first: 1.5 gives ff, and 0.5,
 * scaled to 127.5, gives 80.
 */
#include "platform/core/color.h"

#include <algorithm>
#include <cmath>

#include "platform/core/format.h"

namespace game {

std::string ToHex(const Color& color, bool includeAlpha) {
  const auto byte = [](float channel) {
    return static_cast<int>(std::nearbyint(std::clamp(channel, 0.0f, 1.0f) * 255));
  };
  return Format(includeAlpha ? "{0:x2}{1:x2}{2:x2}{3:x2}" : "{0:x2}{1:x2}{2:x2}", byte(color.r), byte(color.g),
                byte(color.b), byte(color.a));
}

}  // namespace game
