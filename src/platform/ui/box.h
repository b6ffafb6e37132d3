// Panels, buttons and bars that need no picture.
#pragma once

#include <array>

#include "platform/ui/mesh.h"

namespace game {

// A rectangle with cut or round corners, a gradient, a border and a glow. It is made of coloured quads with smooth
// edges, and so is drawn in one go with the texts around it.
struct Box {
  std::array<float, 4> corners{};  // their sizes, clockwise from the top left
  bool round = false;              // otherwise the corners are cut straight
  Color shade;                     // multiplies the colour more and more towards the bottom
  bool across = false;             // towards the right instead
  float border = 0;
  Color borderColor;
  float glow = 0;  // how far it reaches; a dark one is a shadow
  Color glowColor{0, 0, 0, 0.5f};

  // `pixel` is the size of one of the screen's pixels there. The colour is that of the filling alone.
  void Build(UIMesh& mesh, const Rect& place, const Color& color, float pixel) const;
  void Visit(Fields& fields);
};

}  // namespace game
