/*
 * Passes a transform's position, then its rotation, to the given Fields.
 */
#include "platform/lockstep/transform.h"

#include "platform/core/fields.h"

namespace game::lockstep {

void Transform3D::Visit(Fields& fields) {
  fields("position", position);
  fields("rotation", rotation);
}

}  // namespace game::lockstep
