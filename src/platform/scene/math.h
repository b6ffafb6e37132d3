// Geometry for what players see. The simulation has numbers of its own, which are equal on every device.
#pragma once

#include <cmath>
#include <optional>

namespace game {

class Fields;

struct Vector2 {
  float x = 0;
  float y = 0;

  void Visit(Fields& fields);
  bool operator==(const Vector2&) const = default;
};

struct Vector3 {
  float x = 0;
  float y = 0;
  float z = 0;

  void Visit(Fields& fields);
  bool operator==(const Vector3&) const = default;
};

struct Vector4 {
  float x = 0;
  float y = 0;
  float z = 0;
  float w = 0;

  void Visit(Fields& fields);
  bool operator==(const Vector4&) const = default;
};

inline Vector2 operator+(Vector2 a, Vector2 b) { return {a.x + b.x, a.y + b.y}; }
inline Vector2 operator-(Vector2 a, Vector2 b) { return {a.x - b.x, a.y - b.y}; }
inline Vector2 operator*(Vector2 v, float scale) { return {v.x * scale, v.y * scale}; }
inline float Dot(Vector2 a, Vector2 b) { return a.x * b.x + a.y * b.y; }
inline float Length(Vector2 v) { return std::sqrt(Dot(v, v)); }

inline Vector3 operator+(const Vector3& a, const Vector3& b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
inline Vector3 operator-(const Vector3& a, const Vector3& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
inline Vector3 operator-(const Vector3& v) { return {-v.x, -v.y, -v.z}; }
inline Vector3 operator*(const Vector3& v, float scale) { return {v.x * scale, v.y * scale, v.z * scale}; }
inline Vector3& operator+=(Vector3& a, const Vector3& b) { return a = a + b; }
inline float Dot(const Vector3& a, const Vector3& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
inline float Length(const Vector3& v) { return std::sqrt(Dot(v, v)); }
inline Vector3 Cross(const Vector3& a, const Vector3& b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
// Scales the vector to length 1. The zero vector stays zero.
Vector3 Normalized(const Vector3& v);

inline Vector2 Lerp(Vector2 from, Vector2 to, float part) { return from + (to - from) * part; }
inline Vector3 Lerp(const Vector3& from, const Vector3& to, float part) { return from + (to - from) * part; }

// A rotation.
struct Quaternion {
  float x = 0;
  float y = 0;
  float z = 0;
  float w = 1;

  // Degrees around z, then x, then y.
  static Quaternion FromAngles(const Vector3& degrees);
  static Quaternion FromAxis(const Vector3& axis, float degrees);

  Quaternion Inverse() const { return {-x, -y, -z, w}; }
  void Visit(Fields& fields);
  bool operator==(const Quaternion&) const = default;
};

// First `b`, then `a`.
Quaternion operator*(const Quaternion& a, const Quaternion& b);
Vector3 operator*(const Quaternion& rotation, const Vector3& v);

// Column by column, for vectors that stand to the right of it.
struct Matrix4 {
  float columns[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};

  static Matrix4 FromPlacement(const Vector3& position, const Quaternion& rotation, const Vector3& scale);

  Vector3 Column(int index) const { return {columns[index][0], columns[index][1], columns[index][2]}; }
  Vector3 TransformPoint(const Vector3& point) const;
  Vector3 TransformVector(const Vector3& v) const;
  // Inverts a matrix that places things in space. Returns nothing when it flattens them.
  std::optional<Matrix4> InversePlacement() const;
  bool operator==(const Matrix4&) const = default;
};

Matrix4 operator*(const Matrix4& a, const Matrix4& b);

struct Color {
  float r = 1;
  float g = 1;
  float b = 1;
  float a = 1;

  void Visit(Fields& fields);
  bool operator==(const Color&) const = default;
};

struct Rect {
  float x = 0;
  float y = 0;
  float width = 0;
  float height = 0;

  Vector2 Min() const { return {x, y}; }
  Vector2 Max() const { return {x + width, y + height}; }
  Vector2 Center() const { return {x + width / 2, y + height / 2}; }
  bool Contains(Vector2 point) const {
    return point.x >= x && point.x < x + width && point.y >= y && point.y < y + height;
  }
  void Visit(Fields& fields);
  bool operator==(const Rect&) const = default;
};

// A box along the axes: half its size lies on each side of the centre.
struct Bounds {
  Vector3 center;
  Vector3 extents;

  Vector3 Min() const { return center - extents; }
  Vector3 Max() const { return center + extents; }
  // Grows to hold the other box too.
  void Encapsulate(const Bounds& other);
  void Visit(Fields& fields);
  bool operator==(const Bounds&) const = default;
};

}  // namespace game
