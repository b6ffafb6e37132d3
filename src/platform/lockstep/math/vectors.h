// Vectors and boxes. x points right, y up and z forward; positions on the ground are (x, z) as a vector of two.
#pragma once

#include <string>

#include "platform/lockstep/math/fp.h"

namespace game {
class Fields;
}

namespace game::lockstep {

struct FPVector2 {
  FP x, y;

  // A squared length is the sum of squares that were each rounded down; a length keeps all places.
  constexpr FP SquaredLength() const { return x * x + y * y; }
  FP Length() const;
  // Scales the vector to length 1. The zero vector stays zero.
  FPVector2 Normalized() const;
  // Turned from x towards y.
  FPVector2 Rotated(FP radians) const;
  void Visit(Fields& fields);

  friend constexpr bool operator==(FPVector2, FPVector2) = default;
  friend constexpr FPVector2 operator+(FPVector2 a, FPVector2 b) { return {a.x + b.x, a.y + b.y}; }
  friend constexpr FPVector2 operator-(FPVector2 a, FPVector2 b) { return {a.x - b.x, a.y - b.y}; }
  friend constexpr FPVector2 operator-(FPVector2 a) { return {-a.x, -a.y}; }
  friend constexpr FPVector2 operator*(FPVector2 a, FP b) { return {a.x * b, a.y * b}; }
  friend constexpr FPVector2 operator*(FP a, FPVector2 b) { return b * a; }
  friend constexpr FPVector2 operator/(FPVector2 a, FP b) { return {a.x / b, a.y / b}; }
  constexpr FPVector2& operator+=(FPVector2 other) { return *this = *this + other; }
  constexpr FPVector2& operator-=(FPVector2 other) { return *this = *this - other; }
  constexpr FPVector2& operator*=(FP factor) { return *this = *this * factor; }
};

struct FPVector3 {
  FP x, y, z;

  static constexpr FPVector3 Right() { return {1, 0, 0}; }
  static constexpr FPVector3 Up() { return {0, 1, 0}; }
  static constexpr FPVector3 Forward() { return {0, 0, 1}; }
  // A point on the ground, at a height.
  static constexpr FPVector3 FromXZ(FPVector2 ground, FP height = 0) { return {ground.x, height, ground.y}; }

  constexpr FPVector2 XZ() const { return {x, z}; }
  constexpr FP SquaredLength() const { return x * x + y * y + z * z; }
  FP Length() const;
  FPVector3 Normalized() const;
  void Visit(Fields& fields);

  friend constexpr bool operator==(FPVector3, FPVector3) = default;
  friend constexpr FPVector3 operator+(FPVector3 a, FPVector3 b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
  friend constexpr FPVector3 operator-(FPVector3 a, FPVector3 b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
  friend constexpr FPVector3 operator-(FPVector3 a) { return {-a.x, -a.y, -a.z}; }
  friend constexpr FPVector3 operator*(FPVector3 a, FP b) { return {a.x * b, a.y * b, a.z * b}; }
  friend constexpr FPVector3 operator*(FP a, FPVector3 b) { return b * a; }
  friend constexpr FPVector3 operator/(FPVector3 a, FP b) { return {a.x / b, a.y / b, a.z / b}; }
  constexpr FPVector3& operator+=(FPVector3 other) { return *this = *this + other; }
  constexpr FPVector3& operator-=(FPVector3 other) { return *this = *this - other; }
  constexpr FPVector3& operator*=(FP factor) { return *this = *this * factor; }
};

constexpr FP Dot(FPVector2 a, FPVector2 b) { return a.x * b.x + a.y * b.y; }
constexpr FP Dot(FPVector3 a, FPVector3 b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
constexpr FP Cross(FPVector2 a, FPVector2 b) { return a.x * b.y - a.y * b.x; }
constexpr FPVector3 Cross(FPVector3 a, FPVector3 b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

constexpr FP SquaredDistance(FPVector2 a, FPVector2 b) { return (a - b).SquaredLength(); }
constexpr FP SquaredDistance(FPVector3 a, FPVector3 b) { return (a - b).SquaredLength(); }
inline FP Distance(FPVector2 a, FPVector2 b) { return (a - b).Length(); }
inline FP Distance(FPVector3 a, FPVector3 b) { return (a - b).Length(); }

constexpr FPVector3 Lerp(FPVector3 from, FPVector3 to, FP position) { return from + (to - from) * Clamp01(position); }

// From 0 to 180 degrees; 0 where one of them has no length.
FP AngleDegrees(FPVector2 a, FPVector2 b);
FP AngleDegrees(FPVector3 a, FPVector3 b);
// By how many radians the first has to turn from x towards y to point along the second.
FP SignedAngle(FPVector2 from, FPVector2 to);

// Boxes along the axes; their faces belong to them.
struct FPBounds2 {
  FPVector2 center, extents;

  constexpr FPVector2 Min() const { return center - extents; }
  constexpr FPVector2 Max() const { return center + extents; }
  constexpr bool Contains(FPVector2 p) const {
    return Min().x <= p.x && p.x <= Max().x && Min().y <= p.y && p.y <= Max().y;
  }
  friend constexpr bool operator==(const FPBounds2&, const FPBounds2&) = default;
};

struct FPBounds3 {
  FPVector3 center, extents;

  constexpr FPVector3 Min() const { return center - extents; }
  constexpr FPVector3 Max() const { return center + extents; }
  constexpr bool Contains(FPVector3 p) const {
    return Min().x <= p.x && p.x <= Max().x && Min().y <= p.y && p.y <= Max().y && Min().z <= p.z && p.z <= Max().z;
  }
  friend constexpr bool operator==(const FPBounds3&, const FPBounds3&) = default;
};

std::string ToString(FPVector2 value);
std::string ToString(FPVector3 value);

}  // namespace game::lockstep
