// Small boxes that are seen again and again are painted once, and then are a single quad.
#pragma once

#include <array>
#include <functional>

#include "platform/ui/mesh.h"

namespace game {

// All that the look of a box follows from.
using BoxLook = std::array<float, 27>;

class BoxPictures {
 public:
  // `build` makes the quads, for which the place has room. Returns false when the box has no picture.
  static bool TryAdd(UIMesh& mesh, const BoxLook& look, const Rect& place, float pixel,
                     const std::function<void(UIMesh&)>& build);
};

}  // namespace game
