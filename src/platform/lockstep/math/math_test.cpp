/*
 * Checks the fixed-point math partly against exact values and partly against the standard
 * library's functions for doubles, within one last place. Random inputs come from generators with
 * fixed seeds, so a failure repeats. The tests share no state. Rotations are mostly compared by
 * where they turn a vector, since different numbers can describe the same rotation.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "platform/core/errors.h"
#include "platform/lockstep/math/curve.h"
#include "platform/lockstep/math/floating.h"
#include "platform/lockstep/math/random.h"
#include "platform/lockstep/math/rotation.h"

namespace game::lockstep {
namespace {

constexpr double kPlace = 1.0 / 65536;
constexpr double kDegree = 3.14159265358979323846 / 180;

TEST(FPTest, RoundsAndWrapsByDefinition) {
  // As two FPs, 65536 * 65536 multiplies 2^32 by 2^32 and wraps to 0. A plain whole number as the
  // factor isn't shifted, so 100,000 * 100,000 still fits.
  const struct {
    FP value;
    std::int64_t raw;
  } cases[] = {
      {0.05_fp, 3277},
      {-0.5_fp * FP::kEpsilon, -1},  // products round down,
      {-FP::kEpsilon / 2, 0},        // quotients towards zero
      {FP(7) / 0, 0},
      {FP(7) / FP(0), 0},
      {FP::kMin / -1, INT64_MIN},
      {FP::kMin - FP::kEpsilon, INT64_MAX},
      {FP(65536) * FP(65536), 0},
      {FP(100'000) * 100'000, 10'000'000'000 << 16},
      {Floor(-0.25_fp), -65536},
      {Ceiling(-0.25_fp), 0},
      {Round(2.5_fp), 3 << 16},
      {Sqrt(2), 92681},
      {Sqrt(-1), 0},
  };
  for (const auto& [value, raw] : cases) EXPECT_EQ(value.raw, raw) << "case " << (&value - &cases[0].value);
  EXPECT_EQ(ToString(-0.05_fp), "-0.05");
  EXPECT_EQ(ToString(FP(3) - FP::kEpsilon), "2.99998");
  for (const auto value : {FP::kMin, FP::kMin + 0.5_fp, FP::kMax}) EXPECT_EQ(FP::Parse(ToString(value)), value);
  // The first long number is below 2^47 but rounds up to it, one step beyond kMax; the next one is
  // 2^47 itself.
  for (const auto* const bad : {"", "-", ".", "1e3", "140737488355327.999999", "140737488355328", "1000000000000000"})
    EXPECT_THROW(FP::Parse(bad), FormatException) << bad;
}

TEST(FPTest, FunctionsAreExactToTheLastPlace) {
  Random random(1);
  for (int i = 0; i < 20'000; ++i) {
    const auto angle = random.Next(FP(-1000), FP(1000));
    const auto other = random.Next(FP(-1000), FP(1000));
    const auto x = ToDouble(angle);
    ASSERT_NEAR(ToDouble(Sin(angle)), std::sin(x), kPlace) << x;
    ASSERT_NEAR(ToDouble(Cos(angle)), std::cos(x), kPlace) << x;
    ASSERT_NEAR(ToDouble(SinDegrees(angle)), std::sin(x * kDegree), kPlace) << x;
    ASSERT_NEAR(ToDouble(Atan2(angle, other)), std::atan2(x, ToDouble(other)), kPlace) << x << " " << ToDouble(other);

    // The shift spreads the values over all sizes, from 63 bits down to 0.
    const auto value = static_cast<std::uint64_t>(random.Next(FP(0), FP::kMax).raw) >> (i % 64);
    const std::uint64_t root = IntegerSqrt(value);
    ASSERT_TRUE(root * root <= value && (root + 1) * (root + 1) > value) << value;
  }
  // Checked apart, because the square of root + 1 would wrap to 0 here.
  EXPECT_EQ(IntegerSqrt(UINT64_MAX), UINT32_MAX);
  EXPECT_EQ(CosDegrees(90), 0);
  EXPECT_EQ(SinDegrees(-270), 1);
}

TEST(VectorTest, ShortAndLongVectorsKeepTheirDirection) {
  // Parts of 3, 4 and 12 have the exact length 13. The scales reach from raw parts of a few units
  // to parts whose squares don't fit in 64 bits.
  for (const FP scale : {FP::kEpsilon, FP(1), FP(1'000'000'000)}) {
    const FPVector3 v{scale * 3, scale * -4, scale * 12};
    EXPECT_EQ(v.Length(), scale * 13);
    const auto unit = v.Normalized();
    EXPECT_NEAR(ToDouble(unit.x), 3 / 13.0, kPlace);
    EXPECT_NEAR(ToDouble(unit.y), -4 / 13.0, kPlace);
  }
  EXPECT_EQ(FPVector2().Normalized(), FPVector2());
  EXPECT_EQ(AngleDegrees(FPVector2{1, 0}, FPVector2{-1, 0}), 180);
}

void ExpectNear(FPVector3 a, FPVector3 b, double within) {
  EXPECT_LE(ToDouble(Distance(a, b)), within) << ToString(a) << " " << ToString(b);
}

TEST(RotationTest, AxesAndOrderOfAngles) {
  ExpectNear(FPQuaternion::Yaw(90) * FPVector3::Forward(), FPVector3::Right(), kPlace * 4);
  ExpectNear(FPQuaternion::Euler({-90, 0, 0}) * FPVector3::Forward(), FPVector3::Up(), kPlace * 4);
  EXPECT_EQ(FPQuaternion::Euler({}), FPQuaternion());

  // A direction on the ground, its angle to "forward" taken as a yaw: carries forward onto the direction.
  const FPVector2 direction{0.6_fp, -0.8_fp};
  const auto yaw = SignedAngle(direction, {0, 1}) * FP::kRadiansToDegrees;
  ExpectNear(FPQuaternion::Yaw(yaw) * FPVector3::Forward(), FPVector3::FromXZ(direction), kPlace * 8);

  Random random(2);
  for (int i = 0; i < 2'000; ++i) {
    FPVector3 angles;
    // Stays short of 90 degrees, where yaw and roll can't be told apart.
    angles.x = random.Next(FP(-89), FP(89));
    angles.y = random.Next(FP(-179), FP(179));
    angles.z = random.Next(FP(-179), FP(179));
    const auto rotation = FPQuaternion::Euler(angles);
    const auto forward = rotation * FPVector3::Forward();
    const auto up = rotation * FPVector3::Up();
    // Right is compared because LookRotation has to work it out; forward and up were its input.
    ExpectNear(FPQuaternion::LookRotation(forward, up) * FPVector3::Right(), rotation * FPVector3::Right(), 0.0003);
    ExpectNear(FPQuaternion::Euler(rotation.EulerAngles()) * FPVector3::Up(), up, 0.005);
    // The angles serve as a plain vector here, up to 268 long, so rounding weighs more and the
    // bound is wider.
    ExpectNear(rotation.Inverse() * (rotation * angles), angles, 0.04);
  }
}

TEST(RotationTest, IsWrittenAsAnglesOrAsItIs) {
  // Three numbers are angles in degrees; ToString writes four, which Parse takes as they are.
  const auto quarter = FPQuaternion::Parse("0, 90,0");
  EXPECT_EQ(quarter, FPQuaternion::Yaw(90));
  EXPECT_EQ(FPQuaternion::Parse(ToString(quarter)), quarter);
  for (const auto* bad : {"", "1", "1,2", "1,2,3,4,5", "1,,3", "a,b,c"})
    EXPECT_THROW(FPQuaternion::Parse(bad), FormatException) << bad;
}

TEST(RotationTest, TurretReachesItsTargetInEqualSteps) {
  const auto target = FPQuaternion::Euler({-10, 170, 0});
  FPQuaternion turret;
  const auto whole = AngleDegrees(turret, target);
  int steps = 0;
  // Equality is reached because RotateTowards returns the target itself on the last step; the
  // limit of 1000 only guards against an endless loop.
  while (turret != target && steps < 1000) {
    const auto before = turret;
    turret = RotateTowards(turret, target, 0.5_fp);
    EXPECT_LE(AngleDegrees(before, turret), 0.51_fp);
    ++steps;
  }
  // Half a degree a step makes two steps a degree; 3 leaves room for rounding.
  EXPECT_NEAR(steps, ToDouble(whole) * 2, 3);
}

TEST(RandomTest, RangesIncludeWhatTheySay) {
  Random random(7);
  bool zero = false, nine = false, end = false;
  for (int i = 0; i < 1000; ++i) {
    const auto whole = random.Next(0, 10);
    ASSERT_TRUE(whole >= 0 && whole < 10);
    zero |= whole == 0;
    nine |= whole == 9;
    // Three results are possible, 0, 1 and 2 raw steps, so 1000 draws should meet the upper end.
    const auto fine = random.NextInclusive(0, FP::kEpsilon * 2);
    ASSERT_LE(fine, FP::kEpsilon * 2);
    end |= fine == FP::kEpsilon * 2;
  }
  EXPECT_TRUE(zero && nine && end);
  EXPECT_EQ(random.Next(5, 5), 5);
}

TEST(CurveTest, RunsThroughItsKeys) {
  const FPCurve curve{{{1, 10, 0, 0}, {3, 20, 0, 0}, {4, 0, -20, 0}}};
  // Times 0 and 9 lie outside the keys and take the nearest key's value; 2 lies midway between two
  // level keys and gives their mean.
  const std::pair<FP, FP> points[] = {{0, 10}, {1, 10}, {2, 15}, {3, 20}, {4, 0}, {9, 0}};
  for (const auto& [time, value] : points) EXPECT_EQ(curve.Evaluate(time), value) << ToString(time);
}

}  // namespace
}  // namespace game::lockstep
