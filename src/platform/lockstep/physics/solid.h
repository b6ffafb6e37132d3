// Geometry of the physics queries.
#pragma once

#include <array>

#include "platform/lockstep/physics/grid.h"
#include "platform/lockstep/physics/shape.h"

namespace game::lockstep {

// The way from one point to another. One that starts outside the world has no length; one that ends far outside is cut.
struct Line {
  FPVector3 start, way;
  FP length;

  Line(FPVector3 from, FPVector3 to);
  FPVector3 At(FP distance) const;
};

// Where a line enters a solid.
struct Entry {
  FP distance;
  FPVector3 normal;
};

// A sphere or a box at its place in the world. Their surfaces belong to them.
class Solid {
 public:
  Solid(const Shape3D& shape, FPVector3 position, FPQuaternion rotation);

  FPVector3 Center() const { return _center; }
  // Whether the shape was a sphere or a box and lies within the world. Others mustn't be asked anything else.
  bool IsValid() const { return _isValid; }
  FPBounds2 GroundBounds() const;
  bool Contains(FPVector3 point) const;
  FPVector3 ClosestPoint(FPVector3 point) const;
  bool Overlaps(const Solid& other) const;

  // Whether the line starts outside and meets the solid; where, once it is known that it does.
  bool IsEntered(const Line& line) const;
  Entry EntryOf(const Line& line) const;

 private:
  FPVector3 ToLocal(FPVector3 direction) const;
  FPVector3 ToWorld(FPVector3 direction) const;
  FP SphereEntry(const Line& line) const;
  bool BoxesOverlap(const Solid& other) const;

  FPVector3 _center;
  FPVector3 _half;  // of a sphere: its radius, three times
  std::array<FPVector3, 3> _axes;
  bool _isSphere;
  bool _isAligned;
  bool _isValid;
};

}  // namespace game::lockstep
