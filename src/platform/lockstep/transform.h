// The position and rotation of an entity.
#pragma once

#include "platform/lockstep/math/rotation.h"

namespace game::lockstep {

struct Transform3D {
  FPVector3 position;
  FPQuaternion rotation;

  FPVector3 Forward() const { return rotation * FPVector3::Forward(); }
  FPVector3 Right() const { return rotation * FPVector3::Right(); }
  FPVector3 Up() const { return rotation * FPVector3::Up(); }

  FPVector3 ToWorld(FPVector3 point) const { return position + rotation * point; }
  FPVector3 ToLocal(FPVector3 point) const { return rotation.Inverse() * (point - position); }
  // Directions don't depend on the position: rotation * direction, rotation.Inverse() * direction.

  void Visit(Fields& fields);
};

}  // namespace game::lockstep
