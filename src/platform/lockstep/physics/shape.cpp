/*
 * Names a shape's fields to the visitor, those its type doesn't use included, but not `reserved`.
 */
#include "platform/lockstep/physics/shape.h"

#include "platform/core/fields.h"

namespace game::lockstep {

void Shape3D::Visit(Fields& fields) {
  fields("type", type);
  fields("radius", radius);
  fields("extents", extents);
  fields("position", position);
  fields("rotation", rotation);
}

}  // namespace game::lockstep
