/*
 * Works out when and where a shot of constant speed meets an evenly moving target. The shooter's
 * own velocity is subtracted first, which leaves one relative motion and a quadratic in time.
 */
#include "framework/scene/vector_extensions.h"

#include <algorithm>

namespace game {

float FirstOrderInterceptTime(float shotSpeed, const Vector3& targetRelativePosition,
                              const Vector3& targetRelativeVelocity) {
  constexpr float kNearlyZero = 0.001f;
  const auto speedSquared = Dot(targetRelativeVelocity, targetRelativeVelocity);
  if (speedSquared < kNearlyZero) return 0;

  // The times at which the shot is as far away as the target solve at² + bt + c = 0.
  const auto a = speedSquared - shotSpeed * shotSpeed;
  const auto b = 2 * Dot(targetRelativePosition, targetRelativeVelocity);
  const auto c = Dot(targetRelativePosition, targetRelativePosition);
  // At equal speeds the square term vanishes and bt + c = 0 remains. A target 10 away that
  // approaches at 5, against a shot of 5, has b = -100 and c = 100, so they meet at 1.
  if (std::abs(a) < kNearlyZero) return b == 0 ? 0 : std::max(-c / b, 0.f);

  const auto root = b * b - 4 * a * c;
  if (root < 0) return 0;
  const auto first = (-b + std::sqrt(root)) / (2 * a);
  const auto second = (-b - std::sqrt(root)) / (2 * a);
  if (first > 0) return second > 0 ? std::min(first, second) : first;
  return std::max(second, 0.f);
}

Vector3 FirstOrderIntercept(const Vector3& shooterPosition, const Vector3& shooterVelocity, float shotSpeed,
                            const Vector3& targetPosition, const Vector3& targetVelocity) {
  const auto velocity = targetVelocity - shooterVelocity;
  // A time of 0 leaves the target's present position as the result.
  return targetPosition + velocity * FirstOrderInterceptTime(shotSpeed, targetPosition - shooterPosition, velocity);
}

}  // namespace game
