#pragma once

#include <vector>

#include "platform/scene/math.h"

namespace game {

// Colours over a time from 0 to 1, straight from key to key. Without keys it is white and opaque.
//   { "colors": [[0, [1, 1, 0.6]], [1, [1, 0.4, 0]]], "alphas": [[0.5, 1], [1, 0]] }
struct Gradient {
  struct ColorKey {
    float time = 0;
    Color color;
    void Visit(Fields& fields);
  };
  struct AlphaKey {
    float time = 0;
    float alpha = 1;
    void Visit(Fields& fields);
  };

  std::vector<ColorKey> colors;  // in the order of their times
  std::vector<AlphaKey> alphas;

  Color Evaluate(float time) const;
  void Visit(Fields& fields);
};

}  // namespace game
