// Rotations in space. Positive angles turn z towards x about y, y towards z about x, and x towards y about z.
#pragma once

#include <string>
#include <string_view>

#include "platform/lockstep/math/vectors.h"

namespace game::lockstep {

struct FPQuaternion {
  FP x, y, z, w = 1;

  // In data: "0, 90, 0" are angles as Euler takes them, four numbers the quaternion itself.
  static FPQuaternion Parse(std::string_view text);

  static FPQuaternion AngleAxis(FP degrees, FPVector3 axis);
  // In degrees: about z first, then x, then y.
  static FPQuaternion Euler(FPVector3 degrees);
  static FPQuaternion Yaw(FP degrees) { return AngleAxis(degrees, FPVector3::Up()); }
  // Points z along `forward` and y as near to `up` as it can; no rotation for a vector without length.
  static FPQuaternion LookRotation(FPVector3 forward, FPVector3 up = FPVector3::Up());

  // The angles that Euler takes, each from -180 to 180.
  FPVector3 EulerAngles() const;
  constexpr FPQuaternion Inverse() const { return {-x, -y, -z, w}; }
  // Long chains of products drift away from length 1; this brings them back.
  FPQuaternion Normalized() const;

  // First the right one, then the left one.
  friend FPQuaternion operator*(FPQuaternion a, FPQuaternion b);
  friend FPVector3 operator*(FPQuaternion rotation, FPVector3 vector);
  // Compares the numbers and not the rotations, so q and -q differ.
  friend constexpr bool operator==(const FPQuaternion&, const FPQuaternion&) = default;
};

// The angle between two rotations, from 0 to 180 degrees.
FP AngleDegrees(FPQuaternion a, FPQuaternion b);
// Turns by at most so many degrees and ends exactly on the target.
FPQuaternion RotateTowards(FPQuaternion from, FPQuaternion to, FP maxDegrees);
FPQuaternion Slerp(FPQuaternion from, FPQuaternion to, FP position);

std::string ToString(FPQuaternion value);

}  // namespace game::lockstep
