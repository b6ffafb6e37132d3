/*
 * Holds squads of a group together by capping the speed of their units. The cap is worked out from
 * the frame on each call and applies only while the squad marches to its ordered place. A squad
 * that lags too far from its spot near the group's leader goes without the cap, so that it can
 * catch up.
 */
#include "simulation/movement/squads_group.h"

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"
#include "platform/lockstep/transform.h"
#include "simulation/flow/globals.h"
#include "simulation/model/runtime_config.h"
#include "simulation/movement/formations.h"
#include "simulation/movement/movable.h"
#include "simulation/squads/squad_evaluation.h"
#include "simulation/squads/unit.h"

namespace game::simulation {
namespace {

constexpr FP kCorrection = 2;  // of an ordered place that isn't quite on the ground where the squad can walk

// From the squad's leader to its place beside the group's leader.
FP GetDistanceSqrToPositionNearLeader(const Frame& frame, EntityRef squad, const SquadsGroup& group) {
  const auto* const own = GetOfLeader<Transform3D>(frame, squad);
  const auto* const leader = GetOfLeader<Transform3D>(frame, group.leader);
  // Zero never exceeds the limit it is compared with, so a squad without these transforms keeps
  // the cap.
  if (!own || !leader) return 0;
  const auto place = TurnedTo(leader->Forward().XZ(), group.positionOffset);
  return SquaredDistance(leader->position + FPVector3::FromXZ(place), own->position);
}

// Whether the squad is on its way to where it was sent, and not to somebody.
bool IsMarching(const Frame& frame, EntityRef entity) {
  const auto* const squad = frame.Get<Squad>(entity);
  const auto* const movable = GetOfLeader<Movable>(frame, entity);
  // A unit that follows somebody has a move target away from the ordered place, so only a target
  // within 2 of it counts.
  return squad && movable &&
         (squad->activeCommand == UnitCommand::MoveDefensive || squad->activeCommand == UnitCommand::MoveAggressive) &&
         Distance(movable->stats.moveTarget, squad->activeCommandPosition.XZ()) <= kCorrection;
}

}  // namespace

std::optional<FP> TryGetMaxSpeedDependsOnPosition(const Frame& frame, EntityRef unit) {
  const auto* const component = frame.Get<Unit>(unit);
  if (!component || frame.Globals<Globals>().minSpeedForGroupDisabled || !IsMarching(frame, component->squad))
    return {};
  const auto* const group = frame.Get<SquadsGroup>(component->squad);
  const auto* const leader = group ? GetOfLeader<Movable>(frame, group->leader) : nullptr;
  const auto* const own = frame.Get<Transform3D>(component->squad);
  if (!leader || !own) return {};
  const auto* const formations = frame.Find(frame.Setup<RuntimeConfig>().formationDataRef);
  // Without formation data the size is 0, and a squad that is behind loses the cap as soon as it
  // is off its spot.
  const FP size = formations ? formations->groupSize : 0;
  const auto target = leader->stats.moveTarget;
  // Behind means at least as far from the leader's move target as the leader's squad is; a tie
  // counts.
  const bool isBehind = SquaredDistance(own->position.XZ(), target) >=
                        SquaredDistance(frame.Get<Transform3D>(group->leader)->position.XZ(), target);
  // With a group size of 10, a squad 11 from its spot gives 121 against 100 and runs free. One
  // that is ahead stays capped however far off it is.
  if (isBehind && GetDistanceSqrToPositionNearLeader(frame, component->squad, *group) > size * size) return {};
  return group->maxSpeed;
}

std::optional<FPVector2> TryGetSquadsGroupLeaderTarget(const Frame& frame, const SquadsGroup& group) {
  const auto* const leader = GetOfLeader<Movable>(frame, group.leader);
  // Empty when the leading squad has no leader that can move.
  return leader ? std::optional(leader->stats.moveTarget) : std::nullopt;
}

void SquadsGroup::Visit(Fields& fields) {
  fields("direction", direction);
  fields("positionOffset", positionOffset);
  fields("maxSpeed", maxSpeed);
  fields("leader", leader);
}

void SquadMovementIdlingTime::Visit(Fields& fields) {
  fields("seconds", seconds);
  fields("previousPosition", previousPosition);
}

}  // namespace game::simulation
