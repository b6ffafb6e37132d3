#include "platform/lockstep/navigation/avoidance.h"

#include <optional>

namespace game::lockstep {
namespace {

// Where another one will be, seen from here, when both are closest to each other within some ticks; nothing when they
// pass without touching. This one goes at `velocity`.
std::optional<FPVector2> FindMeeting(const RoundObstacle& self, FPVector2 velocity, FP ticks,
                                     const RoundObstacle& other) {
  const auto offset = other.position - self.position;
  const auto reach = self.radius + other.radius;
  const auto approach = velocity - other.velocity;
  const auto closing = Dot(offset, approach);
  if (closing <= 0) return {};
  const auto nearest = offset - approach * Min(ticks, closing / approach.SquaredLength());
  if (nearest.SquaredLength() >= reach * reach) return {};
  return nearest;
}

}  // namespace

FPVector2 KeepClear(const RoundObstacle& self, FPVector2 way, FP speed, std::span<const RoundObstacle> others) {
  const auto ahead = Min(way.Length(), speed * kTicksAhead);
  if (ahead <= 0) return way;
  const auto findMeeting = [&](FPVector2 heading) -> std::optional<FPVector2> {
    for (const auto& other : others) {
      const auto reach = (self.radius + other.radius) * (self.radius + other.radius);
      const bool isTouching = SquaredDistance(self.position, other.position) < reach;
      const bool isOnTarget = SquaredDistance(self.position + way, other.position) < reach;
      if (isTouching || isOnTarget) continue;
      if (const auto meeting = FindMeeting(self, heading * speed, ahead / speed, other)) return meeting;
    }
    return {};
  };
  const auto direction = way.Normalized();
  const auto meeting = findMeeting(direction);
  if (!meeting) return way;

  // Turns away from where the other one will be, or to the right when that is straight ahead; to the other side if
  // that's no use.
  const bool isOnTheRight = Cross(direction, *meeting) < 0;
  struct {
    FP cosine, sine;
  } constexpr kTurns[] = {
      {0.93969_fp, 0.34202_fp}, {0.76604_fp, 0.64279_fp}, {0.5_fp, 0.86603_fp}, {0.17365_fp, 0.98481_fp}};
  for (const auto& [cosine, sine] : kTurns)
    for (const bool toTheLeft : {isOnTheRight, !isOnTheRight}) {
      const auto turn = toTheLeft ? sine : -sine;
      const FPVector2 heading{direction.x * cosine - direction.y * turn, direction.x * turn + direction.y * cosine};
      if (!findMeeting(heading)) return heading * ahead;
    }
  return way;
}

}  // namespace game::lockstep
