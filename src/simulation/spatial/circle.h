// Circles on the ground. What only touches one counts as inside.
#pragma once

#include "simulation/model/engine.h"

namespace game::simulation {

struct Circle {
  FPVector2 center;
  FP radius;

  constexpr bool Contains(FPVector2 point) const { return SquaredDistance(center, point) <= radius * radius; }
  constexpr bool Intersects(const Circle& other) const {
    const auto reach = radius + other.radius;
    return SquaredDistance(center, other.center) <= reach * reach;
  }
  constexpr bool Intersects(const FPBounds2& bounds) const {
    const auto min = bounds.Min();
    const auto max = bounds.Max();
    return Contains({Clamp(center.x, min.x, max.x), Clamp(center.y, min.y, max.y)});
  }
};

}  // namespace game::simulation
