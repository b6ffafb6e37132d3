#include "simulation/movement/own_place.h"

#include <algorithm>
#include <array>
#include <optional>
#include <vector>

#include "platform/lockstep/scratch.h"
#include "platform/lockstep/transform.h"
#include "simulation/covers/cover.h"
#include "simulation/covers/unit_deployment_systems.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/capture_points.h"
#include "simulation/economy/resource_package.h"
#include "simulation/flow/players.h"
#include "simulation/flow/teams.h"
#include "simulation/movement/nav_ground.h"
#include "simulation/movement/position_utils.h"
#include "simulation/movement/squads_group.h"
#include "simulation/spatial/circle.h"
#include "simulation/squads/squad_evaluation.h"

namespace game::simulation {
namespace {

// Where the squad stands, or will stand once it has followed its order. Who has dug in on his way stays there.
FPVector2 PlaceOf(const Frame& frame, const Squad& squad, const Transform3D& transform) {
  using enum UnitCommand;
  const bool isSent =
      squad.activeCommand == MoveAggressive || squad.activeCommand == MoveDefensive || squad.activeCommand == Retreat;
  return (isSent && !IsSquadDeployed(frame, squad) ? squad.activeCommandPosition : transform.position).XZ();
}

// Those in a cover or a carrier take none, nor do those on their way into one.
bool TakesPlace(const Frame& frame, EntityRef entity, const Squad& squad) {
  const auto* const coverable = frame.Get<Coverable>(entity);
  const bool isCovered = squad.activeCommand == UnitCommand::InCover || (coverable && coverable->isInCover);
  return squad.isAlive && !isCovered && GetOfLeader<PathFinder>(frame, entity);
}

// The places of the player's team, without those of the squads that are sent now, unless they have dug in and stay.
std::vector<FPVector2>& FindTakenPlaces(const Frame& frame, PlayerRef player, std::span<const EntityRef> sent) {
  thread_local Scratch<FPVector2> s_taken;
  s_taken.clear();
  const auto leaves = [&](EntityRef entity, const Squad& squad) {
    return std::ranges::find(sent, entity) != sent.end() && (sent.size() == 1 || !IsSquadDeployed(frame, squad));
  };
  for (const auto [entity, squad, transform, owner] : frame.Filter<Squad, Transform3D, PlayerComponent>())
    if (TakesPlace(frame, entity, squad) && ArePlayersInSameTeam(frame, owner.value, player) && !leaves(entity, squad))
      s_taken.push_back(PlaceOf(frame, squad, transform));
  return s_taken;
}

// How far squads stand apart, and in a crowd.
constexpr FP kSpacing = 8;
constexpr FP kLeastSpacing = 3.5_fp;

bool IsFree(FPVector2 place, const std::vector<FPVector2>& taken, FP spacing = kSpacing) {
  const auto tooClose = spacing * 5 / 8;
  return std::ranges::none_of(taken, [&](FPVector2 other) { return Distance(other, place) < tooClose; });
}

bool CanBeCaptured(const CapturePoint&) { return true; }
bool CanBeCaptured(const ResourcePackagePoint& package) {
  return package.state != ResourcePackagePointState::Collected;
}

// The flag or package within whose reach the point lies.
template <class Point>
std::optional<Circle> FindCaptureZone(const Frame& frame, FPVector2 point) {
  for (const auto [entity, capturable, transform] : frame.Filter<Point, Transform3D>())
    if (const Circle zone{transform.position.XZ(), GetCaptureRadius(frame, entity, 1)};
        CanBeCaptured(capturable) && zone.Contains(point))
      return zone;
  return {};
}

std::optional<Circle> FindCaptureZone(const Frame& frame, FPVector2 point) {
  const auto flag = FindCaptureZone<CapturePoint>(frame, point);
  return flag ? flag : FindCaptureZone<ResourcePackagePoint>(frame, point);
}

// Of a group whose places all lie out of reach of what it is sent to capture, one that can do so.
EntityRef FindMissingConqueror(const Frame& frame, std::span<const EntityRef> squads, FPVector2 target) {
  const auto zone = FindCaptureZone(frame, target);
  if (!zone) return {};
  EntityRef found;
  for (const auto squad : squads) {
    const auto* const group = frame.Has<Conqueror>(squad) ? frame.Get<SquadsGroup>(squad) : nullptr;
    if (!group) continue;
    if (zone->Contains(group->positionOffset)) return {};
    if (!found) found = squad;
  }
  return found;
}

// The ground around the target of a squad.
class Surroundings {
 public:
  Surroundings(const Frame& frame, EntityRef squad, FPVector2 target) : _frame(frame), _squad(squad), _target(target) {
    const auto* const transform = frame.Get<Transform3D>(squad);
    const auto* const movable = GetOfLeader<Movable>(frame, squad);
    const auto* const finder = GetOfLeader<PathFinder>(frame, squad);
    const auto* const data = movable ? frame.Find(movable->assetMovable) : nullptr;
    if (!transform || !finder || !data) return;
    _ground.emplace(frame, *data, *finder);
    _start = transform->position.XZ();
    _reached = _ground->PlaceNear(_start, target);
    _middle = OffBorder(_reached);
  }

  explicit operator bool() const { return _ground.has_value(); }

  // Where the squad ends that is sent to the target: on the shore, for one out at sea.
  FPVector2 Reached() const { return _reached; }

  // Whether a short way leads there from the target: a straight one, or one around something small.
  bool IsBeside(FPVector2 place) const {
    if (_ground->IsLineOpen(_middle, place)) return true;
    const auto half = (place - _middle) / FP(2);
    return std::ranges::any_of(std::array{FPVector2{half.y, -half.x}, FPVector2{-half.y, half.x}}, [&](FPVector2 side) {
      const auto corner = _middle + half + side;
      return _ground->IsLineOpen(_middle, corner) && _ground->IsLineOpen(corner, place);
    });
  }

  // Squads stay within reach of what they are sent to capture. When it is crowded, they stand closer together, and
  // those that can't capture make way.
  std::optional<FPVector2> FindFreePlace(const std::vector<FPVector2>& taken) const {
    const auto zone = FindCaptureZone(_frame, _target);
    const auto place = FindFreePlace(taken, zone, kSpacing);
    if (place || !zone) return place;
    return _frame.Has<Conqueror>(_squad) ? FindFreePlace(taken, zone, kLeastSpacing)
                                         : FindFreePlace(taken, {}, kSpacing);
  }

 private:
  // No way along a border is straight.
  FPVector2 OffBorder(FPVector2 place) const {
    constexpr FP kHalfCell = 0.5_fp;
    if (_ground->Contains(place)) return place;
    for (const auto step : {FPVector2{1, 1}, FPVector2{1, -1}, FPVector2{-1, 1}, FPVector2{-1, -1}})
      if (const auto inside = place + step * kHalfCell; _ground->Contains(inside)) return inside;
    return place;
  }

  // The one nearest to the squad in the first ring around the target that has any.
  std::optional<FPVector2> FindFreePlace(const std::vector<FPVector2>& taken, const std::optional<Circle>& zone,
                                         FP spacing) const {
    constexpr std::int32_t kMostRings = 5;
    const auto map = GetMapSize(_frame);
    std::optional<FPVector2> nearest;
    for (std::int32_t ring = 1; ring <= kMostRings && !nearest; ++ring)
      for (std::int32_t i = 0; i < 6 * ring; ++i) {
        const auto place = GetPointInRadius(i, 6 * ring, FPVector3::FromXZ(_middle), spacing * ring).XZ();
        const bool isNearer = !nearest || SquaredDistance(place, _start) < SquaredDistance(*nearest, _start);
        if (isNearer && IsFree(place, taken, spacing) && map.Contains(place) && _ground->Contains(place) &&
            _ground->IsLineOpen(_middle, place) && (!zone || zone->Contains(place)))
          nearest = place;
      }
    return nearest;
  }

  const Frame& _frame;
  const EntityRef _squad;
  const FPVector2 _target;
  std::optional<NavGround> _ground;
  FPVector2 _start;
  FPVector2 _reached;
  FPVector2 _middle;  // of the rings
};

}  // namespace

FPVector3 FindOwnPlace(const Frame& frame, EntityRef squad, FPVector3 target) {
  const auto* const owner = frame.Get<PlayerComponent>(squad);
  if (!owner) return target;
  const Surroundings surroundings(frame, squad, target.XZ());
  if (!surroundings) return target;
  const auto& taken = FindTakenPlaces(frame, owner->value, {&squad, 1});
  auto place = surroundings.Reached();
  if (!IsFree(place, taken)) place = surroundings.FindFreePlace(taken).value_or(place);
  return FPVector3::FromXZ(place, target.y);
}

void CorrectPlaces(Frame& frame, PlayerRef player, std::span<const EntityRef> squads, FPVector2 target) {
  auto& taken = FindTakenPlaces(frame, player, squads);
  const auto conqueror = FindMissingConqueror(frame, squads, target);
  for (const auto squad : squads) {
    auto* const group = frame.Get<SquadsGroup>(squad);
    const Surroundings surroundings(frame, squad, target);
    if (!group || !surroundings) continue;
    auto& place = group->positionOffset;
    if (squad == conqueror || !IsFree(place, taken) || !surroundings.IsBeside(place))
      place = surroundings.FindFreePlace(taken).value_or(place);
    taken.push_back(place);
  }
}

}  // namespace game::simulation
