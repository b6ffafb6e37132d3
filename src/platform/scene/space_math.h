// Directions, rays, angles and smooth motion in the space that players see: x is right, y up and z forward.
#pragma once

#include <algorithm>
#include <numbers>
#include <optional>

#include "platform/scene/math.h"

namespace game {

inline constexpr Vector3 kVectorRight{1, 0, 0};
inline constexpr Vector3 kVectorUp{0, 1, 0};
inline constexpr Vector3 kVectorForward{0, 0, 1};
inline constexpr Vector3 kVectorOne{1, 1, 1};
inline constexpr float kRadiansPerDegree = std::numbers::pi_v<float> / 180;

inline float Clamp01(float value) { return std::clamp(value, 0.0f, 1.0f); }
// Like the other overloads it doesn't clamp `part`.
inline float Lerp(float from, float to, float part) { return from + (to - from) * part; }
// Where the value lies between the two, from 0 to 1; 0 when they are equal.
inline float InverseLerp(float from, float to, float value) {
  return from == to ? 0 : Clamp01((value - from) / (to - from));
}
// The same, but beginning and ending slowly.
inline float SmoothStep(float from, float to, float value) {
  const auto part = InverseLerp(from, to, value);
  return part * part * (3 - 2 * part);
}
// The value wrapped into [0, length).
inline float Repeat(double value, float length) {
  return static_cast<float>(value - std::floor(value / length) * length);
}
// The shortest turn from one angle to another, in degrees.
inline float DeltaAngle(float from, float to) { return Repeat(to - from + 180, 360) - 180; }
inline float MoveTowards(float from, float to, float step) { return from + std::clamp(to - from, -step, step); }

inline Vector3 operator/(const Vector3& v, float divisor) { return v * (1 / divisor); }
inline Vector3& operator-=(Vector3& a, const Vector3& b) { return a = a - b; }
inline Vector3 Scaled(const Vector3& v, const Vector3& by) { return {v.x * by.x, v.y * by.y, v.z * by.z}; }
inline float Distance(Vector2 a, Vector2 b) { return Length(a - b); }
inline float Distance(const Vector3& a, const Vector3& b) { return Length(a - b); }
// Returns a vector of length 1, or zero for one that is too short to have a direction.
inline Vector3 DirectionOf(const Vector3& v) { return Length(v) > 1e-5f ? Normalized(v) : Vector3(); }

inline Color operator*(const Color& a, const Color& b) { return {a.r * b.r, a.g * b.g, a.b * b.b, a.a * b.a}; }
inline Color WithAlpha(const Color& color, float alpha) { return {color.r, color.g, color.b, alpha}; }
inline Color Lerp(const Color& from, const Color& to, float part) {
  return {Lerp(from.r, to.r, part), Lerp(from.g, to.g, part), Lerp(from.b, to.b, part), Lerp(from.a, to.a, part)};
}

// Angles are in degrees.
float Angle(const Vector3& a, const Vector3& b);
float Angle(const Quaternion& a, const Quaternion& b);

// Turns the z axis to `forward`, with the y axis as near to `up` as it can be. A zero vector gives no rotation.
Quaternion LookRotation(const Vector3& forward, const Vector3& up = kVectorUp);
// The shortest turn from one direction to another. A zero vector gives no rotation.
Quaternion FromToRotation(const Vector3& from, const Vector3& to);
// The inverse of Quaternion::FromAngles, each angle in [0, 360).
Vector3 AnglesOf(const Quaternion& rotation);

// Both take the shorter way and don't clamp `part`. Slerp turns evenly; Lerp is the cheaper, normalised blend.
Quaternion Slerp(const Quaternion& from, const Quaternion& to, float part);
Quaternion Lerp(const Quaternion& from, const Quaternion& to, float part);

// One step of a critically damped spring, which nears the target in about `smoothTime` and never passes it.
float SmoothDamp(float value, float target, float& velocity, float smoothTime, float deltaTime);
Vector3 SmoothDamp(const Vector3& value, const Vector3& target, Vector3& velocity, float smoothTime, float deltaTime);

struct Ray {
  Vector3 origin;
  Vector3 direction = kVectorForward;  // of length 1

  Vector3 GetPoint(float distance) const { return origin + direction * distance; }
};

struct Plane {
  Vector3 normal = kVectorUp;
  Vector3 point;

  // How far along the ray the plane lies; nullopt when it is parallel or behind.
  std::optional<float> Raycast(const Ray& ray) const;
};

}  // namespace game
