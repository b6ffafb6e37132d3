#include "platform/lockstep/navigation/avoidance.h"

namespace game::lockstep {
namespace {

// Whether two come to touch within some ticks, the first one going at `velocity`.
bool WillMeet(const RoundObstacle& self, FPVector2 velocity, FP ticks, const RoundObstacle& other) {
  const auto offset = other.position - self.position;
  const auto reach = self.radius + other.radius;
  if (offset.SquaredLength() <= reach * reach) return false;
  const auto approach = velocity - other.velocity;
  const auto closing = Dot(offset, approach);
  if (closing <= 0) return false;
  const auto nearest = offset - approach * Min(ticks, closing / approach.SquaredLength());
  return nearest.SquaredLength() < reach * reach;
}

}  // namespace

FPVector2 KeepClear(const RoundObstacle& self, FPVector2 way, FP speed, std::span<const RoundObstacle> others) {
  const auto length = way.Length();
  const auto ahead = Min(length, speed * kTicksAhead);
  if (ahead <= 0) return way;
  const auto direction = way.Normalized();
  const auto findObstacle = [&](FPVector2 heading) {
    for (const auto& other : others)
      if (WillMeet(self, heading * speed, ahead / speed, other)) return &other;
    return static_cast<const RoundObstacle*>(nullptr);
  };
  const auto* const first = findObstacle(direction);
  if (!first) return way;

  // Turns away from the first obstacle, or to the right when it is straight ahead, and to the other side if that's no
  // use.
  const bool isOnTheRight = Cross(direction, first->position - self.position) < 0;
  struct {
    FP cosine, sine;
  } constexpr kTurns[] = {
      {0.93969_fp, 0.34202_fp}, {0.76604_fp, 0.64279_fp}, {0.5_fp, 0.86603_fp}, {0.17365_fp, 0.98481_fp}};
  for (const auto& [cosine, sine] : kTurns)
    for (const bool toTheLeft : {isOnTheRight, !isOnTheRight}) {
      const auto turn = toTheLeft ? sine : -sine;
      const FPVector2 heading{direction.x * cosine - direction.y * turn, direction.x * turn + direction.y * cosine};
      if (!findObstacle(heading)) return heading * ahead;
    }
  return way;
}

}  // namespace game::lockstep
