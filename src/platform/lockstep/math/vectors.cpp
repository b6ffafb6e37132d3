/*
 * Finds lengths, directions and angles of vectors in fixed point. A vector is first brought to a
 * common size, from which both its length and its direction are taken; vectors of two borrow this
 * by adding a zero. Angles come from the cross and dot products of normalized vectors.
 */
#include "platform/lockstep/math/vectors.h"

#include <bit>

#include "platform/core/fields.h"

namespace game::lockstep {
namespace {

// A vector scaled so that its largest part fills 30 bits: squares don't overflow, and short vectors keep their
// direction.
struct Scaled {
  std::int64_t x, y, z;
  int shift;
  std::int64_t length;

  explicit Scaled(FPVector3 v) : x(v.x.raw), y(v.y.raw), z(v.z.raw) {
    shift = 30 - static_cast<int>(std::bit_width(Magnitude(x) | Magnitude(y) | Magnitude(z)));
    for (auto* const part : {&x, &y, &z}) *part = shift >= 0 ? *part << shift : *part >> -shift;
    length = IntegerSqrt(static_cast<std::uint64_t>(x * x + y * y + z * z));
  }

  // Turning the bits of a negative value, not its sign, overflows for no value and counts -2^30 as
  // 30 bits wide.
  static std::uint64_t Magnitude(std::int64_t value) { return static_cast<std::uint64_t>(value < 0 ? ~value : value); }
};

}  // namespace

FP FPVector3::Length() const {
  const Scaled v(*this);
  if (v.shift <= 0) return FP::FromRaw(v.length << -v.shift);
  // Undoes the scaling and rounds to the nearest: raw parts 3, 4 and 0 are shifted by 27, have the
  // length 5 << 27 there and give 5.
  return FP::FromRaw((v.length + (std::int64_t{1} << (v.shift - 1))) >> v.shift);
}

FPVector3 FPVector3::Normalized() const {
  const Scaled v(*this);
  if (v.length == 0) return {};
  // No part is longer than the whole, so value * inverse stays within 2^62, and the shift by 46
  // leaves 16 binary places: 3 of 5 gives 39322, about 0.6.
  const auto inverse = (std::int64_t{1} << 62) / v.length;
  const auto part = [&](std::int64_t value) { return FP::FromRaw((value * inverse + (std::int64_t{1} << 45)) >> 46); };
  return {part(v.x), part(v.y), part(v.z)};
}

FP FPVector2::Length() const { return FPVector3{x, y, 0}.Length(); }

FPVector2 FPVector2::Normalized() const {
  const auto v = FPVector3{x, y, 0}.Normalized();
  return {v.x, v.y};
}

FPVector2 FPVector2::Rotated(FP radians) const {
  const auto sin = Sin(radians);
  const auto cos = Cos(radians);
  return {x * cos - y * sin, x * sin + y * cos};
}

FP AngleDegrees(FPVector3 a, FPVector3 b) {
  a = a.Normalized();
  b = b.Normalized();
  // Stays precise near 0 and 180 degrees, where an arc cosine of the dot product would hardly
  // change.
  return Atan2Degrees(Cross(a, b).Length(), Dot(a, b));
}

FP AngleDegrees(FPVector2 a, FPVector2 b) { return AngleDegrees(FPVector3::FromXZ(a), FPVector3::FromXZ(b)); }

FP SignedAngle(FPVector2 from, FPVector2 to) {
  from = from.Normalized();
  to = to.Normalized();
  return Atan2(Cross(from, to), Dot(from, to));
}

void FPVector2::Visit(Fields& fields) {
  fields("x", x);
  fields("y", y);
}

void FPVector3::Visit(Fields& fields) {
  fields("x", x);
  fields("y", y);
  fields("z", z);
}

std::string ToString(FPVector2 value) { return "(" + ToString(value.x) + ", " + ToString(value.y) + ")"; }

std::string ToString(FPVector3 value) {
  return "(" + ToString(value.x) + ", " + ToString(value.y) + ", " + ToString(value.z) + ")";
}

}  // namespace game::lockstep
