#pragma once

#include "platform/ui/graphic.h"

namespace game {

// Another colour, as opaque as before.
inline void SetRGB(Ref<Graphic> graphic, const Color& color) {
  graphic->SetColor({color.r, color.g, color.b, graphic->Alpha()});
}

}  // namespace game
