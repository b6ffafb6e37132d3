// The forms of colliders and queries.
#pragma once

#include <cstdint>

#include "platform/lockstep/math/rotation.h"

namespace game::lockstep {

enum class ShapeType : std::int32_t { None, Sphere, Box, Compound };

// A form at its place within whatever carries it.
struct Shape3D {
  ShapeType type = ShapeType::None;
  std::int32_t reserved = 0;
  FP radius;          // of a sphere
  FPVector3 extents;  // of a box: the full lengths of its sides
  FPVector3 position;
  FPQuaternion rotation;

  static Shape3D Sphere(FP radius) { return {.type = ShapeType::Sphere, .radius = radius}; }
  static Shape3D Box(FPVector3 halfExtents) { return {.type = ShapeType::Box, .extents = halfExtents * 2}; }

  friend bool operator==(const Shape3D&, const Shape3D&) = default;
  void Visit(Fields& fields);
};

}  // namespace game::lockstep
