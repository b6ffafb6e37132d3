/*
 * Boxes a turned or scaled local box along the world's axes: extents of 1 and 1, turned by 45
 * degrees about z, reach 0.71 + 0.71 = 1.41 along x, since absolute parts can't cancel.
 */
#include "platform/graphics/object_renderer.h"

#include <cmath>

#include "platform/scene/transform.h"

namespace game {

Bounds ObjectRenderer::WorldBounds() const {
  const auto& toWorld = GetTransform()->LocalToWorld();
  const auto reach = [&](float Vector3::* axis) {
    return std::abs(toWorld.Column(0).*axis) * _bounds.extents.x +
           std::abs(toWorld.Column(1).*axis) * _bounds.extents.y +
           std::abs(toWorld.Column(2).*axis) * _bounds.extents.z;
  };
  return {toWorld.TransformPoint(_bounds.center), {reach(&Vector3::x), reach(&Vector3::y), reach(&Vector3::z)}};
}

}  // namespace game
