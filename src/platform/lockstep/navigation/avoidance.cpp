#include "platform/lockstep/navigation/avoidance.h"

#include <optional>

namespace game::lockstep {
namespace {

constexpr int kTicksOnMesh = 10;  // for so long a detour must have ground

// What a unit that wants to go `way` has around it.
class Traffic {
 public:
  Traffic(const RoundObstacle& self, FPVector2 way, FP speed, FP ticks, std::span<const RoundObstacle> others,
          bool solidsOnly)
      : _self(self), _way(way), _speed(speed), _ticks(ticks), _others(others), _solidsOnly(solidsOnly) {}

  // Where one of them will be, seen from here, when it and a unit with this heading are closest to each other; nothing
  // when all pass without touching.
  std::optional<FPVector2> FindMeeting(FPVector2 heading) {
    if (_last)
      if (const auto meeting = MeetingWith(*_last, heading)) return meeting;
    for (const auto& other : _others) {
      if (_solidsOnly && !other.isSolid) continue;
      const auto meeting = MeetingWith(other, heading);
      if (!meeting) continue;
      _last = &other;
      return meeting;
    }
    return {};
  }

 private:
  std::optional<FPVector2> MeetingWith(const RoundObstacle& other, FPVector2 heading) const {
    const auto offset = other.position - _self.position;
    const auto approach = heading * _speed - other.velocity;
    const auto closing = Dot(offset, approach);
    if (closing <= 0) return {};
    const auto nearest = offset - approach * Min(_ticks, closing / approach.SquaredLength());
    if (nearest.SquaredLength() >= SquaredClearance(other)) return {};
    return nearest;
  }

  // The square of the distance to keep from another one; 0 from one that is no obstacle.
  FP SquaredClearance(const RoundObstacle& other) const {
    const auto full = (_self.radius + other.radius) * (_self.radius + other.radius);
    const auto now = SquaredDistance(_self.position, other.position);
    const auto atTarget = SquaredDistance(_self.position + _way, other.position);
    if (now >= full && atTarget >= full) return full;
    return other.isSolid ? Min(now, atTarget * 0.9_fp) : 0;
  }

  const RoundObstacle& _self;
  const FPVector2 _way;
  const FP _speed;
  const FP _ticks;
  const std::span<const RoundObstacle> _others;
  const bool _solidsOnly;
  const RoundObstacle* _last = nullptr;  // the last one found: most likely it also blocks the next heading
};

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
  const auto direction = way.Normalized();

  // A unit that finds no way past all of them goes through the crowd, but still around what is solid.
  for (const bool solidsOnly : {false, true}) {
    Traffic traffic(self, way, speed, ahead / speed, others, solidsOnly);
    const auto meeting = traffic.FindMeeting(direction);
    if (!meeting) break;

    // Turns away from where the other one will be, or to the right when that is straight ahead; to the other side if
    // that's no use. A unit that has turned aside keeps to that side, or it would waver between two gaps for ever.
    const auto aside = Cross(direction, self.velocity.Normalized());
    const bool leftFirst = Abs(aside) > kTurns[0].sine / 2 ? aside > 0 : Cross(direction, *meeting) < 0;
    for (const bool toTheLeft : {leftFirst, !leftFirst})
      for (const auto& [cosine, sine] : kTurns) {
        const auto turn = toTheLeft ? sine : -sine;
        const FPVector2 heading{direction.x * cosine - direction.y * turn, direction.x * turn + direction.y * cosine};
        if (traffic.FindMeeting(heading)) continue;
        const auto soon = self.position + heading * Min(ahead, speed * kTicksOnMesh);
        if (mesh.IsLineOpen(self.position, soon, regions)) return heading * ahead;
      }
  }
  return way;
}

}  // namespace game::lockstep
