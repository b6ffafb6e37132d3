/*
 * Builds rotations from text, angles or axes, combines them and turns vectors by them. Products
 * are summed as wrapping 64-bit numbers with 32 places before they are rounded. Way finds the turn
 * that is left between two rotations; AngleDegrees, RotateTowards and Slerp rest on it. Euler and
 * EulerAngles are counterparts and must keep to the same order of axes.
 */
#include "platform/lockstep/math/rotation.h"

#include <algorithm>

#include "platform/core/errors.h"
#include "platform/core/text.h"

namespace game::lockstep {
namespace {

// Sums of products keep all places and are rounded once.
std::uint64_t Product(FP a, FP b) { return static_cast<std::uint64_t>(a.raw) * static_cast<std::uint64_t>(b.raw); }

// A product has 32 places, so dropping 16 brings it back to FP. Dropping 15 doubles the result,
// and dropping 4 leaves it 4096 times as large.
FP Rounded(std::uint64_t sum, int places = 16) {
  return FP::FromRaw(static_cast<std::int64_t>(sum + (std::uint64_t{1} << (places - 1))) >> places);
}

FPQuaternion Multiply(FPQuaternion a, FPQuaternion b, int places) {
  return {Rounded(Product(a.w, b.x) + Product(a.x, b.w) + Product(a.y, b.z) - Product(a.z, b.y), places),
          Rounded(Product(a.w, b.y) - Product(a.x, b.z) + Product(a.y, b.w) + Product(a.z, b.x), places),
          Rounded(Product(a.w, b.z) + Product(a.x, b.y) - Product(a.y, b.x) + Product(a.z, b.w), places),
          Rounded(Product(a.w, b.w) - Product(a.x, b.x) - Product(a.y, b.y) - Product(a.z, b.z), places)};
}

// The shorter way from one rotation to another: about an axis that isn't of length 1, by an angle.
struct Way {
  FPVector3 axis;
  FP degrees;

  Way(FPQuaternion from, FPQuaternion to) {
    if (from == to) return;  // most of what aims has arrived
    // The turn that must follow the first rotation to reach the second. At 4096 times the size it
    // doesn't lose small angles to rounding, and the scale cancels out in Atan2Degrees.
    auto difference = Multiply(to, from.Inverse(), 4);
    // Both signs mean the same rotation; a w that isn't negative picks the turn of at most 180
    // degrees.
    if (difference.w < 0) difference = {-difference.x, -difference.y, -difference.z, -difference.w};
    axis = {difference.x, difference.y, difference.z};
    degrees = Atan2Degrees(axis.Length(), difference.w) * 2;
  }
};

// Returns the rotation that has these axes.
FPQuaternion FromAxes(FPVector3 right, FPVector3 up, FPVector3 forward) {
  // Twice the largest part comes from a root, the others by dividing by it: no small number is divided by.
  const auto from = [](FP square, auto make) {
    const auto twice = Sqrt(square);
    return make(twice / 2, FP::FromRaw(0x8000) / twice).Normalized();
  };
  // The branches keep the number under the root at about 1 or more. Half a turn about up has the
  // sum -1 and takes the third branch: the root of 4 is 2, so part is 1 and rest 0.25.
  if (right.x + up.y + forward.z > 0)
    return from(1 + right.x + up.y + forward.z, [&](FP part, FP rest) {
      return FPQuaternion{(up.z - forward.y) * rest, (forward.x - right.z) * rest, (right.y - up.x) * rest, part};
    });
  if (right.x > up.y && right.x > forward.z)
    return from(1 + right.x - up.y - forward.z, [&](FP part, FP rest) {
      return FPQuaternion{part, (right.y + up.x) * rest, (forward.x + right.z) * rest, (up.z - forward.y) * rest};
    });
  if (up.y > forward.z)
    return from(1 + up.y - right.x - forward.z, [&](FP part, FP rest) {
      return FPQuaternion{(right.y + up.x) * rest, part, (up.z + forward.y) * rest, (forward.x - right.z) * rest};
    });
  return from(1 + forward.z - right.x - up.y, [&](FP part, FP rest) {
    return FPQuaternion{(forward.x + right.z) * rest, (up.z + forward.y) * rest, part, (right.y - up.x) * rest};
  });
}

}  // namespace

FPQuaternion FPQuaternion::Parse(std::string_view text) {
  FP numbers[4];
  std::size_t count = 0;
  while (count < 4 && !text.empty()) {
    const auto number = TakePart(text, ',');
    // A blank part ends up as an empty text, which FP::Parse refuses with a FormatException;
    // without the min, substr would throw std::out_of_range.
    const auto begin = std::min(number.find_first_not_of(" ("), number.size());
    numbers[count++] = FP::Parse(number.substr(begin, number.find_last_not_of(" )") + 1 - begin));
  }
  if (count < 3 || !text.empty()) throw FormatException("A rotation is three or four numbers.");
  if (count == 3) return Euler({numbers[0], numbers[1], numbers[2]});
  return {numbers[0], numbers[1], numbers[2], numbers[3]};
}

FPQuaternion FPQuaternion::AngleAxis(FP degrees, FPVector3 axis) {
  // A quaternion holds half the angle: 90 degrees about up gives a y and a w of about 0.7071.
  const auto part = axis.Normalized() * SinDegrees(degrees / 2);
  return {part.x, part.y, part.z, CosDegrees(degrees / 2)};
}

FPQuaternion FPQuaternion::Euler(FPVector3 degrees) {
  // Applied from right to left: first roll about forward, then pitch about right, then yaw.
  return Yaw(degrees.y) * AngleAxis(degrees.x, FPVector3::Right()) * AngleAxis(degrees.z, FPVector3::Forward());
}

FPQuaternion FPQuaternion::LookRotation(FPVector3 forward, FPVector3 up) {
  forward = forward.Normalized();
  if (forward == FPVector3()) return {};
  auto right = Cross(up.Normalized(), forward).Normalized();
  // Reached when up is zero or runs along forward. Otherwise up needs no right angle to forward,
  // as it is worked out anew below.
  if (right == FPVector3()) right = FPVector3::Right();
  return FromAxes(right, Cross(forward, right), forward);
}

FPVector3 FPQuaternion::EulerAngles() const {
  const auto right = *this * FPVector3::Right();
  const auto up = *this * FPVector3::Up();
  const auto forward = *this * FPVector3::Forward();
  const auto level = forward.XZ().Length();
  const auto pitch = Atan2Degrees(-forward.y, level);
  // Looking straight up or down, yaw and roll turn the same way: all of it counts as yaw.
  if (level <= 4 * FP::kEpsilon) return {pitch, Atan2Degrees(-right.z, right.x), 0};
  return {pitch, Atan2Degrees(forward.x, forward.z), Atan2Degrees(right.y, up.y)};
}

FPQuaternion FPQuaternion::Normalized() const {
  // Squares of raw values add up to a square in raw units, so the parts can be divided by its root
  // directly.
  const auto length = IntegerSqrt(Product(x, x) + Product(y, y) + Product(z, z) + Product(w, w));
  if (length == 0) return {};
  const auto part = [&](FP value) { return value / FP::FromRaw(length); };
  return {part(x), part(y), part(z), part(w)};
}

FPQuaternion operator*(FPQuaternion a, FPQuaternion b) { return Multiply(a, b, 16); }

FPVector3 operator*(FPQuaternion q, FPVector3 v) {
  // Works out v + w * t + q x t with t = 2 * (q x v), which holds for a q of length 1; the 15
  // places do the doubling.
  const FPVector3 twice{Rounded(Product(q.y, v.z) - Product(q.z, v.y), 15),
                        Rounded(Product(q.z, v.x) - Product(q.x, v.z), 15),
                        Rounded(Product(q.x, v.y) - Product(q.y, v.x), 15)};
  return {v.x + Rounded(Product(q.w, twice.x) + Product(q.y, twice.z) - Product(q.z, twice.y)),
          v.y + Rounded(Product(q.w, twice.y) + Product(q.z, twice.x) - Product(q.x, twice.z)),
          v.z + Rounded(Product(q.w, twice.z) + Product(q.x, twice.y) - Product(q.y, twice.x))};
}

FP AngleDegrees(FPQuaternion a, FPQuaternion b) { return Way(a, b).degrees; }

FPQuaternion RotateTowards(FPQuaternion from, FPQuaternion to, FP maxDegrees) {
  const Way way(from, to);
  // Returns the target itself rather than a rounded neighbour, so that callers can wait for
  // equality.
  if (way.degrees <= maxDegrees) return to;
  // The step goes on the left because Way measures it there. Normalizing keeps rounding errors
  // from adding up over many steps.
  return (FPQuaternion::AngleAxis(maxDegrees, way.axis) * from).Normalized();
}

FPQuaternion Slerp(FPQuaternion from, FPQuaternion to, FP position) {
  // At position 0.25, rotations 80 degrees apart make a turn of 20; at 1 the result is the target
  // exactly.
  return RotateTowards(from, to, AngleDegrees(from, to) * Clamp01(position));
}

std::string ToString(FPQuaternion value) {
  return "(" + ToString(value.x) + ", " + ToString(value.y) + ", " + ToString(value.z) + ", " + ToString(value.w) + ")";
}

}  // namespace game::lockstep
