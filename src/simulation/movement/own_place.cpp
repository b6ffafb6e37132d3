#include "simulation/movement/own_place.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "platform/lockstep/scratch.h"
#include "platform/lockstep/transform.h"
#include "simulation/covers/cover.h"
#include "simulation/economy/capture_points.h"
#include "simulation/economy/resource_package.h"
#include "simulation/flow/players.h"
#include "simulation/flow/teams.h"
#include "simulation/movement/nav_ground.h"
#include "simulation/movement/position_utils.h"
#include "simulation/spatial/circle.h"
#include "simulation/squads/squad_evaluation.h"

namespace game::simulation {
namespace {

// Where the squad stands, or will stand once it has followed its order.
FPVector2 PlaceOf(const Squad& squad, const Transform3D& transform) {
  using enum UnitCommand;
  const bool isSent =
      squad.activeCommand == MoveAggressive || squad.activeCommand == MoveDefensive || squad.activeCommand == Retreat;
  return (isSent ? squad.activeCommandPosition : transform.position).XZ();
}

// The places of all squads of the team but this one. Those in a cover or a carrier take none, nor do those on their way
// into one.
const std::vector<FPVector2>& FindTakenPlaces(const Frame& frame, EntityRef self, PlayerRef player) {
  thread_local Scratch<FPVector2> s_taken;
  s_taken.clear();
  for (const auto [entity, squad, transform, owner] : frame.Filter<Squad, Transform3D, PlayerComponent>()) {
    const auto* const coverable = frame.Get<Coverable>(entity);
    const bool isCovered = squad.activeCommand == UnitCommand::InCover || (coverable && coverable->isInCover);
    if (entity != self && squad.isAlive && GetOfLeader<PathFinder>(frame, entity) && !isCovered &&
        ArePlayersInSameTeam(frame, owner.value, player))
      s_taken.push_back(PlaceOf(squad, transform));
  }
  return s_taken;
}

// The flag or package within whose reach the point lies.
template <class Point>
std::optional<Circle> FindCaptureZone(const Frame& frame, FPVector2 point) {
  for (const auto [entity, capturable, transform] : frame.Filter<Point, Transform3D>())
    if (const Circle zone{transform.position.XZ(), GetCaptureRadius(frame, entity, 1)}; zone.Contains(point))
      return zone;
  return {};
}

}  // namespace

FPVector3 FindOwnPlace(const Frame& frame, EntityRef squad, FPVector3 target) {
  constexpr FP kNextSquad = 8;
  constexpr FP kTooClose = 5;
  constexpr std::int32_t kMostRings = 3;

  const auto* const owner = frame.Get<PlayerComponent>(squad);
  const auto* const transform = frame.Get<Transform3D>(squad);
  const auto* const movable = GetOfLeader<Movable>(frame, squad);
  const auto* const finder = GetOfLeader<PathFinder>(frame, squad);
  const auto* const data = movable ? frame.Find(movable->assetMovable) : nullptr;
  if (!owner || !transform || !finder || !data) return target;

  const auto& taken = FindTakenPlaces(frame, squad, owner->value);
  const auto isFree = [&](FPVector2 place) {
    return std::ranges::none_of(taken, [&](FPVector2 other) { return Distance(other, place) < kTooClose; });
  };
  const auto middle = target.XZ();
  if (isFree(middle)) return target;

  const auto map = GetMapSize(frame);
  const NavGround ground(frame, *data, *finder);
  const auto reached = ground.PlaceNear(transform->position.XZ(), middle);
  auto zone = FindCaptureZone<CapturePoint>(frame, middle);
  if (!zone) zone = FindCaptureZone<ResourcePackagePoint>(frame, middle);
  for (std::int32_t ring = 1; ring <= kMostRings; ++ring) {
    std::optional<FPVector2> nearest;
    for (std::int32_t i = 0; i < 6 * ring; ++i) {
      const auto place = GetPointInRadius(i, 6 * ring, target, kNextSquad * ring).XZ();
      const bool isNearer = !nearest || SquaredDistance(place, transform->position.XZ()) <
                                            SquaredDistance(*nearest, transform->position.XZ());
      if (isNearer && isFree(place) && map.Contains(place) && ground.Contains(place) &&
          ground.IsLineOpen(reached, place) && (!zone || zone->Contains(place)))
        nearest = place;
    }
    if (nearest) return {nearest->x, target.y, nearest->y};
  }
  return target;
}

}  // namespace game::simulation
