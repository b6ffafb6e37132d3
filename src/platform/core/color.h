// Colours, with channels from 0 to 1.
#pragma once

#include <string>

#include "platform/core/fields.h"

namespace game {

struct Color {
  float r = 1;
  float g = 1;
  float b = 1;
  float a = 1;

  void Visit(Fields& fields) {
    fields("r", r);
    fields("g", g);
    fields("b", b);
    fields("a", a);
  }
};

// "ff8000"; with the opacity "ff8000ff".
std::string ToHex(const Color& color, bool includeAlpha = false);

}  // namespace game
