#include "platform/lockstep/navigation/avoidance.h"

#include <optional>

namespace game::lockstep {
namespace {

constexpr int kTicksOnMesh = 10;  // for so long a detour must have ground

// The square of the distance to keep from another one; 0 from one that is no obstacle.
FP SquaredClearance(const RoundObstacle& self, FPVector2 way, const RoundObstacle& other) {
  const auto full = (self.radius + other.radius) * (self.radius + other.radius);
  const auto now = SquaredDistance(self.position, other.position);
  const auto atTarget = SquaredDistance(self.position + way, other.position);
  if (now >= full && atTarget >= full) return full;
  return other.isSolid ? Min(now, atTarget * 0.9_fp) : 0;
}

// Where another one will be, seen from here, when both are closest to each other within some ticks; nothing when they
// pass without touching. This one wants to go `way`, and goes at `velocity`.
std::optional<FPVector2> FindMeeting(const RoundObstacle& self, FPVector2 way, FPVector2 velocity, FP ticks,
                                     const RoundObstacle& other) {
  const auto offset = other.position - self.position;
  const auto approach = velocity - other.velocity;
  const auto closing = Dot(offset, approach);
  if (closing <= 0) return {};
  const auto nearest = offset - approach * Min(ticks, closing / approach.SquaredLength());
  if (nearest.SquaredLength() >= SquaredClearance(self, way, other)) return {};
  return nearest;
}

// How far a heading is turned, further and further.
struct {
  FP cosine, sine;
} constexpr kTurns[] = {{0.93969_fp, 0.34202_fp},
                        {0.76604_fp, 0.64279_fp},
                        {0.5_fp, 0.86603_fp},
                        {0.17365_fp, 0.98481_fp},
                        {-0.17365_fp, 0.98481_fp}};

}  // namespace

FPVector2 KeepClear(const RoundObstacle& self, FPVector2 way, FP speed, std::span<const RoundObstacle> others,
                    const NavMesh& mesh, const RegionMask& regions) {
  const auto ahead = Min(way.Length(), speed * kTicksAhead);
  if (ahead <= 0) return way;
  const auto ticks = ahead / speed;
  const auto direction = way.Normalized();

  // A unit that finds no way past all of them goes through the crowd, but still around what is solid.
  for (const bool solidsOnly : {false, true}) {
    const auto meet = [&](FPVector2 heading, const RoundObstacle& other) {
      return FindMeeting(self, way, heading * speed, ticks, other);
    };
    const RoundObstacle* last = nullptr;  // the last obstacle found: most likely it also blocks the next heading
    const auto findMeeting = [&](FPVector2 heading) -> std::optional<FPVector2> {
      for (const auto& other : others) {
        if (solidsOnly && !other.isSolid) continue;
        const auto meeting = meet(heading, other);
        if (!meeting) continue;
        last = &other;
        return meeting;
      }
      return {};
    };
    const auto meeting = findMeeting(direction);
    if (!meeting) break;

    // Turns away from where the other one will be, or to the right when that is straight ahead; to the other side if
    // that's no use. A unit that has turned aside keeps to that side, or it would waver between two gaps for ever.
    const auto aside = Cross(direction, self.velocity.Normalized());
    const bool leftFirst = Abs(aside) > kTurns[0].sine / 2 ? aside > 0 : Cross(direction, *meeting) < 0;
    for (const bool toTheLeft : {leftFirst, !leftFirst})
      for (const auto& [cosine, sine] : kTurns) {
        const auto turn = toTheLeft ? sine : -sine;
        const FPVector2 heading{direction.x * cosine - direction.y * turn, direction.x * turn + direction.y * cosine};
        if (meet(heading, *last) || findMeeting(heading)) continue;
        const auto soon = self.position + heading * Min(ahead, speed * kTicksOnMesh);
        if (mesh.IsLineOpen(self.position, soon, regions)) return heading * ahead;
      }
  }
  return way;
}

}  // namespace game::lockstep
