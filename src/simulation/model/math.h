// Small sums that many rules do.
#pragma once

#include <span>

#include "platform/lockstep/frame.h"
#include "platform/lockstep/transform.h"
#include "simulation/model/engine.h"

namespace game::simulation {

constexpr FP MoveTowards(FP current, FP target, FP maxDelta) {
  const auto way = target - current;
  return Abs(way) <= maxDelta ? target : current + maxDelta * Sign(way);
}

inline FPVector3 MoveTowards(FPVector3 current, FPVector3 target, FP maxDelta) {
  const auto way = target - current;
  return way.Length() <= maxDelta ? target : current + way.Normalized() * maxDelta;
}

// Adds one row of numbers to another, as far as the shorter one goes.
constexpr void Additive(std::span<FP> numbers, std::span<const FP> added) {
  for (std::size_t i = 0; i < numbers.size() && i < added.size(); ++i) numbers[i] += added[i];
}

// Zero for an entity without a transform.
inline FPVector3 PositionOf(const Frame& frame, EntityRef entity) {
  const auto* const transform = frame.Get<Transform3D>(entity);
  return transform ? transform->position : FPVector3();
}

// Spreads work on entities over the ticks: true for each of them in one of so many.
inline bool CheckUpdateRate(const Frame& frame, EntityRef entity, std::int32_t rate) {
  return entity.index % rate == frame.Number() % rate;
}

// On the ground, in degrees: turned as a yaw turns, from z towards x.
inline FPVector2 RotateOnAngle(FPVector2 v, FP degrees) {
  const auto sin = SinDegrees(degrees);
  const auto cos = CosDegrees(degrees);
  return {v.x * cos + v.y * sin, v.y * cos - v.x * sin};
}

// RotateOnAngle(to, AngleSigned(from, to)) points along `from`.
inline FP AngleSigned(FPVector2 from, FPVector2 to) { return SignedAngle(from, to) * FP::kRadiansToDegrees; }

}  // namespace game::simulation
