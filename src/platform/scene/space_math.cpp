/*
 * Computes angles, rotations, spring steps and plane hits. Degrees are turned into radians only
 * around the trigonometric calls. Input without a usable direction gets a fixed answer instead of
 * a division by nearly zero. Both quaternion blends end in Blend, and both spring steps in the
 * vector form of SmoothDamp.
 */
#include "platform/scene/space_math.h"

namespace game {
namespace {

constexpr float kShortestSmoothTime = 1e-4f;

float Dot(const Quaternion& a, const Quaternion& b) { return a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w; }

// The weights needn't add up to 1, since the sum is divided by its own length.
Quaternion Blend(const Quaternion& a, float ofA, const Quaternion& b, float ofB) {
  const Quaternion sum{a.x * ofA + b.x * ofB, a.y * ofA + b.y * ofB, a.z * ofA + b.z * ofB, a.w * ofA + b.w * ofB};
  const auto length = std::sqrt(Dot(sum, sum));
  return length > 0 ? Quaternion{sum.x / length, sum.y / length, sum.z / length, sum.w / length} : Quaternion();
}

float DegreesOf(float radians) {
  const auto degrees = Repeat(radians / kRadiansPerDegree, 360);
  // Rounding just below zero would wrap to almost a full turn, so 359.9995 becomes 0, while -90
  // still becomes 270.
  return degrees < 360 - 1e-3f ? degrees : 0;
}

}  // namespace

float Angle(const Vector3& a, const Vector3& b) {
  // Both arguments carry the same factor, the product of the lengths, so the vectors needn't be of
  // length 1. Unlike an arc cosine this stays accurate near 0 and 180.
  return std::atan2(Length(Cross(a, b)), Dot(a, b)) / kRadiansPerDegree;
}

float Angle(const Quaternion& a, const Quaternion& b) {
  const auto turn = a.Inverse() * b;
  // A quaternion and its negative are the same rotation; the absolute value picks the shorter one,
  // so the result is at most 180.
  return 2 * std::atan2(Length(Vector3{turn.x, turn.y, turn.z}), std::abs(turn.w)) / kRadiansPerDegree;
}

Quaternion LookRotation(const Vector3& forward, const Vector3& up) {
  const auto z = DirectionOf(forward);
  if (z == Vector3()) return {};
  const auto aimed = Quaternion::FromAngles(
      {-std::atan2(z.y, std::hypot(z.x, z.z)) / kRadiansPerDegree, std::atan2(z.x, z.z) / kRadiansPerDegree, 0});
  // Pitch and yaw have aimed the z axis; `up` seen from there tells the roll that is left. An
  // ownUp of (-1, 0, 0) gives atan2(1, 0), a roll of 90.
  const auto ownUp = aimed.Inverse() * up;
  // `up` lies along the view, so no roll is better than another.
  if (std::hypot(ownUp.x, ownUp.y) < 1e-5f) return aimed;
  return aimed * Quaternion::FromAxis(kVectorForward, std::atan2(-ownUp.x, ownUp.y) / kRadiansPerDegree);
}

Quaternion FromToRotation(const Vector3& from, const Vector3& to) {
  const auto a = DirectionOf(from);
  const auto b = DirectionOf(to);
  if (a == Vector3() || b == Vector3()) return {};
  auto axis = DirectionOf(Cross(a, b));
  // Equal or opposite directions have no cross product. The second vector is chosen away from `a`,
  // or this product could vanish too.
  if (axis == Vector3()) axis = Cross(a, std::abs(a.x) < 0.9f ? kVectorRight : kVectorUp);
  return Quaternion::FromAxis(axis, Angle(a, b));
}

Vector3 AnglesOf(const Quaternion& rotation) {
  const auto right = rotation * kVectorRight;
  const auto forward = rotation * kVectorForward;
  // This is never negative, which keeps the pitch within 90 degrees of level: straight up gives
  // -90, returned as 270.
  const auto level = std::hypot(forward.x, forward.z);
  const auto pitch = DegreesOf(std::atan2(-forward.y, level));
  if (level < 1e-4f) return {pitch, DegreesOf(std::atan2(-right.z, right.x)), 0};  // yaw and roll are one turn here
  return {pitch, DegreesOf(std::atan2(forward.x, forward.z)), DegreesOf(std::atan2(right.y, (rotation * kVectorUp).y))};
}

Quaternion Lerp(const Quaternion& from, const Quaternion& to, float part) {
  return Blend(from, 1 - part, to, Dot(from, to) < 0 ? -part : part);
}

Quaternion Slerp(const Quaternion& from, const Quaternion& to, float part) {
  const auto cosine = Dot(from, to);
  // Close to parallel both sines below approach zero, and the blend would lose its precision.
  if (std::abs(cosine) > 0.9999f) return Lerp(from, to, part);
  const auto angle = std::acos(std::abs(cosine));
  // The usual division by sin(angle) is left out, because Blend normalises.
  return Blend(from, std::sin((1 - part) * angle), to, std::sin(part * angle) * (cosine < 0 ? -1.0f : 1.0f));
}

Vector3 SmoothDamp(const Vector3& value, const Vector3& target, Vector3& velocity, float smoothTime, float deltaTime) {
  if (deltaTime <= 0) return value;
  const auto rate = 2 / std::max(smoothTime, kShortestSmoothTime);
  const auto decay = std::exp(-rate * deltaTime);
  const auto offset = value - target;
  // This is the spring's exact solution, not a small-step estimate, so long frames stay stable. At
  // rest with offset 1, smoothTime 1 and deltaTime 0.5, rate is 2, push 1 and decay 0.368, so next
  // is 0.736.
  const auto push = (velocity + offset * rate) * deltaTime;
  const auto next = (offset + push) * decay;
  const bool hasPassed = Dot(offset, next) < 0;
  velocity = hasPassed ? Vector3() : (velocity - push * rate) * decay;
  return hasPassed ? target : target + next;
}

float SmoothDamp(float value, float target, float& velocity, float smoothTime, float deltaTime) {
  Vector3 speed{velocity, 0, 0};
  const auto next = SmoothDamp(Vector3{value, 0, 0}, Vector3{target, 0, 0}, speed, smoothTime, deltaTime);
  velocity = speed.x;
  return next.x;
}

std::optional<float> Plane::Raycast(const Ray& ray) const {
  const auto approach = Dot(ray.direction, normal);
  if (std::abs(approach) < 1e-6f) return std::nullopt;
  // From height 5 straight down to a plane at 0 this is -5 / -1 = 5; a negative result lies behind
  // the origin.
  const auto distance = Dot(point - ray.origin, normal) / approach;
  return distance >= 0 ? std::optional(distance) : std::nullopt;
}

}  // namespace game
