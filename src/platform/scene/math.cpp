/*
 * Holds the longer parts of the scene's geometry. Rotations are quaternions that turn vectors
 * directly or, with position and scale, become matrices; matrices combine by multiplication and
 * can be inverted to lead back from outer to inner space. The Visit methods hand each value's
 * members to Fields by name.
 */
#include "platform/scene/math.h"

#include <algorithm>
#include <numbers>

#include "platform/core/fields.h"

namespace game {

void Vector2::Visit(Fields& fields) {
  fields("x", x);
  fields("y", y);
}

void Vector3::Visit(Fields& fields) {
  fields("x", x);
  fields("y", y);
  fields("z", z);
}

void Vector4::Visit(Fields& fields) {
  fields("x", x);
  fields("y", y);
  fields("z", z);
  fields("w", w);
}

void Quaternion::Visit(Fields& fields) {
  fields("x", x);
  fields("y", y);
  fields("z", z);
  fields("w", w);
}

void Color::Visit(Fields& fields) {
  fields("r", r);
  fields("g", g);
  fields("b", b);
  fields("a", a);
}

void Rect::Visit(Fields& fields) {
  fields("x", x);
  fields("y", y);
  fields("width", width);
  fields("height", height);
}

void Bounds::Visit(Fields& fields) {
  fields("center", center);
  fields("extents", extents);
}

Vector3 Normalized(const Vector3& v) {
  const auto length = Length(v);
  // Dividing by a length of 0 would give values that aren't numbers.
  return length > 0 ? v * (1 / length) : Vector3();
}

Quaternion Quaternion::FromAxis(const Vector3& axis, float degrees) {
  // A quaternion holds half the angle, so degrees become radians by pi / 360. 90 degrees around y
  // give about {0, 0.707, 0, 0.707}.
  const auto half = degrees * std::numbers::pi_v<float> / 360;
  const auto v = Normalized(axis) * std::sin(half);
  return {v.x, v.y, v.z, std::cos(half)};
}

Quaternion Quaternion::FromAngles(const Vector3& degrees) {
  return FromAxis({0, 1, 0}, degrees.y) * FromAxis({1, 0, 0}, degrees.x) * FromAxis({0, 0, 1}, degrees.z);
}

Quaternion operator*(const Quaternion& a, const Quaternion& b) {
  return {a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y, a.w * b.y + a.y * b.w + a.z * b.x - a.x * b.z,
          a.w * b.z + a.z * b.w + a.x * b.y - a.y * b.x, a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z};
}

// Turns the vector without building a matrix; the quaternion must have length 1. With 90 degrees
// around y and v = {0, 0, 1}, twice is about {1.414, 0, 0}, and the sum {0, 0, 1} + {1, 0, 0} +
// {0, 0, -1} is {1, 0, 0}.
Vector3 operator*(const Quaternion& rotation, const Vector3& v) {
  const Vector3 axis{rotation.x, rotation.y, rotation.z};
  const auto twice = Cross(axis, v) * 2;
  return v + twice * rotation.w + Cross(axis, twice);
}

Matrix4 Matrix4::FromPlacement(const Vector3& position, const Quaternion& rotation, const Vector3& scale) {
  // Each of the first three columns is a turned axis times its scale, and the last is the
  // position. So a point is scaled, then turned, then moved. This too needs a rotation of length
  // 1.
  const auto& [x, y, z, w] = rotation;
  return {{{(1 - 2 * (y * y + z * z)) * scale.x, 2 * (x * y + w * z) * scale.x, 2 * (x * z - w * y) * scale.x, 0},
           {2 * (x * y - w * z) * scale.y, (1 - 2 * (x * x + z * z)) * scale.y, 2 * (y * z + w * x) * scale.y, 0},
           {2 * (x * z + w * y) * scale.z, 2 * (y * z - w * x) * scale.z, (1 - 2 * (x * x + y * y)) * scale.z, 0},
           {position.x, position.y, position.z, 1}}};
}

Vector3 Matrix4::TransformVector(const Vector3& v) const { return Column(0) * v.x + Column(1) * v.y + Column(2) * v.z; }

Vector3 Matrix4::TransformPoint(const Vector3& point) const { return TransformVector(point) + Column(3); }

std::optional<Matrix4> Matrix4::InversePlacement() const {
  const auto x = Column(0);
  const auto y = Column(1);
  const auto z = Column(2);
  const auto volume = Dot(x, Cross(y, z));
  // The volume is 0 when the axes lie in one plane. It may also be so small that its reciprocal
  // overflows, which would fill the inverse with infinities.
  if (volume == 0 || !std::isfinite(1 / volume)) return std::nullopt;
  const Vector3 rows[] = {Cross(y, z) * (1 / volume), Cross(z, x) * (1 / volume), Cross(x, y) * (1 / volume)};
  Matrix4 inverse;
  for (int row = 0; row < 3; ++row) {
    inverse.columns[0][row] = rows[row].x;
    inverse.columns[1][row] = rows[row].y;
    inverse.columns[2][row] = rows[row].z;
    // Undoes the move after the turn and scale. For scale 2 at {10, 0, 0} the volume is 8, the
    // first row {0.5, 0, 0} and this value -5, so x = 10 leads back to 0.
    inverse.columns[3][row] = -Dot(rows[row], Column(3));
  }
  return inverse;
}

Matrix4 operator*(const Matrix4& a, const Matrix4& b) {
  Matrix4 product;
  for (int column = 0; column < 4; ++column) {
    // Each column of b is sent through a, so the product applies b first and then a.
    const auto& from = b.columns[column];
    for (int row = 0; row < 4; ++row)
      product.columns[column][row] = a.columns[0][row] * from[0] + a.columns[1][row] * from[1] +
                                     a.columns[2][row] * from[2] + a.columns[3][row] * from[3];
  }
  return product;
}

void Bounds::Encapsulate(const Bounds& other) {
  const auto from = Min();
  const auto to = Max();
  const auto otherFrom = other.Min();
  const auto otherTo = other.Max();
  const Vector3 low{std::min(from.x, otherFrom.x), std::min(from.y, otherFrom.y), std::min(from.z, otherFrom.z)};
  const Vector3 high{std::max(to.x, otherTo.x), std::max(to.y, otherTo.y), std::max(to.z, otherTo.z)};
  // Along one axis, -1 to 1 joined with 3 to 5 gives -1 to 5: centre 2, extent 3. A default box
  // counts as a point at the origin, not as empty, so growing from one takes the origin in.
  center = (low + high) * 0.5f;
  extents = (high - low) * 0.5f;
}

}  // namespace game
