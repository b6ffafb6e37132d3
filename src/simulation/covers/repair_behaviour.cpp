/*
 * Moves, turns and animates units that repair; the healing itself is done by RepairerSystem once a
 * unit is near enough. An idle unit searches for a target, stores it in its Repairer and triggers
 * an event, after which PassiveAIAction_RepairIdle goes there and works until the target is lost.
 * PassiveAIAction_Repair does the same for an ordered target and leaves the approach to its leader
 * and member variants. All of them share the target through the Repairer component, so an action
 * must check that it is still valid before using it.
 */
#include "simulation/covers/repair_behaviour.h"

#include "platform/core/fields.h"
#include "simulation/covers/repairer_system.h"
#include "simulation/economy/capture_points.h"
#include "simulation/model/math.h"
#include "simulation/movement/movable.h"
#include "simulation/squads/human_animator_systems.h"
#include "simulation/squads/squad_evaluation.h"

namespace game::simulation {
namespace {

// Without settings the range is 0, so a unit keeps walking until it stands right at the target.
FP GetRepairRange(const SquadMember& self, const Repairer& repairer) {
  const auto* const data = self.frame.Find(repairer.assetConfig);
  return data ? data->GetRepairRange(self.frame, self.entity) : 0;
}

// Finding nothing leaves the old target as it was.
bool TryFindTarget(const SquadMember& self, Repairer& repairer, const RepairTargetSearchParams& params) {
  const auto found = SearchRepairTarget(self.frame, self.entity, params, GetRepairPriorities(self.frame, self.squad));
  if (found) repairer.SetTarget(self.frame, found);
  return static_cast<bool>(found);
}

// Just the animation; a unit without an animator repairs all the same.
void Work(const SquadMember& self) {
  if (auto* const animator = self.Get<HumanAnimator>()) SetState(self.frame, *animator, HumanAnimationState::Repair);
}

// On the ground, seen from the unit.
FPVector3 WayTo(const SquadMember& self, FPVector3 position) {
  // Height is dropped so that a target above or below still counts as straight ahead.
  const auto local = self.transform.ToLocal(position);
  return {local.x, 0, local.z};
}

// Sends a unit that has strayed back to its place.
bool TryReturnToLeader(const SquadMember& self, FP maxDistance, FP distance) {
  // True means that the unit had strayed, and the caller should do nothing else with it in this
  // update.
  const auto leader = self.LeaderPosition();
  if (self.IsWithin(maxDistance, leader)) return false;
  TrySetMoveTarget(self.frame, self.entity, self.PlaceAround(leader, distance));
  return true;
}

}  // namespace

void PassiveAIAction_IdleRepairer::Act(const SquadMember& self) const {
  auto& frame = self.frame;
  auto* const repairer = self.Get<Repairer>();
  // The search can go through all damageable entities, so its rate is limited for each unit.
  if (!repairer || !CheckUpdateRate(frame, self.entity, kSearchRate)) return;
  auto params = RepairTargetSearchParams::Default(frame, self.LeaderPosition(), self.entity, *repairer);
  // Members search around their leader, not around themselves. With an autoRepairRange of 10 and a
  // TargetSearchRange of 5, a member looks as far as 15 and the leader 10.
  if (!self.IsLeader()) params.RangeMax += TargetSearchRange.Resolve(frame, self.entity);
  const auto point = self.IsLeader() ? self.ConqueredPoint() : EntityRef();
  // A leader with a conquered point searches around that point and within repair range only, so
  // that it isn't drawn away from it.
  if (point) {
    params.Position = PositionOf(frame, point);
    params.RangeMax = params.Range;
  } else if (self.Get<StateMachineAgent>()->time >= LastDamageTimeAutoCheck.Resolve(frame, self.entity)) {
    params.RangeMax += AutoRangeAdd.Resolve(frame, self.entity);
  }
  if (TryFindTarget(self, *repairer, params)) self.Trigger(passive_ai_events::kRepairTargetFound);
}

void PassiveAIAction_RepairIdle::Act(const SquadMember& self) const {
  auto& frame = self.frame;
  auto* const repairer = self.Get<Repairer>();
  if (!repairer) return self.Trigger(passive_ai_events::kRepairTargetLost);
  const auto distance = LeaderDistanceDefault.Resolve(frame, self.entity);
  const auto maxDistance = LeaderDistanceMax.Resolve(frame, self.entity);
  // The target is dropped as well, or the unit would set out for it again after coming back.
  if (!self.IsLeader() && TryReturnToLeader(self, maxDistance, distance)) return repairer->ClearTarget();
  if (!IsValidRepairTarget(frame, repairer->target)) {
    const auto params = RepairTargetSearchParams::Default(frame, self.transform.position, self.entity, *repairer);
    // The rate is checked first, so between searches the unit just waits. The target counts as
    // lost only when a search was really made and found nothing.
    if (CheckUpdateRate(frame, self.entity, kSearchRate) && !TryFindTarget(self, *repairer, params))
      self.Trigger(passive_ai_events::kRepairTargetLost);
    return;
  }

  const auto position = PositionOf(frame, repairer->target);
  const auto range = GetRepairRange(self, *repairer);
  if (self.IsWithin(range, position)) {
    TryStopMove(frame, self.entity);
    Work(self);
    // Once the unit faces the target, the order to look is cleared instead of being given again.
    if (AngleDegrees(FPVector3::Forward(), WayTo(self, position)) == 0)
      TrySetLookDirection(frame, self.entity, {});
    else
      TrySetLookTarget(frame, self.entity, position);
    return;
  }
  const auto* const data = frame.Find(repairer->assetConfig);
  const auto point = self.ConqueredPoint();
  // How far from the anchor a target may lie before it is given up. With an autoRepairRange of 10
  // and a LeaderDistanceMax of 6, the leader gives up beyond 10 and a member beyond 16.
  auto reach = point ? GetCaptureRadius(frame, point, kShareOfPoint) : data ? data->autoRepairRange : 0;
  if (!self.IsLeader()) reach += maxDistance;
  const auto anchor = point ? PositionOf(frame, point)
                            : Blackboard::Get<FPVector3>(frame, self.entity, blackboard_keys::kAnchorPosition);
  if (SquaredDistance(position.XZ(), anchor.XZ()) > reach * reach)
    return self.Trigger(passive_ai_events::kRepairTargetLost);
  // A member goes only to what it can repair without leaving its leader: with a distance of 3 and
  // a range of 4, up to 7 from him. Otherwise it keeps the target and waits.
  const auto nearLeader = distance + range;
  if (self.IsLeader() || SquaredDistance(position, self.LeaderPosition()) <= nearLeader * nearLeader)
    TrySetMoveTarget(frame, self.entity, position);
}

void PassiveAIAction_Repair::Act(const SquadMember& self) const {
  auto& frame = self.frame;
  auto* const repairer = self.Get<Repairer>();
  if (!repairer) return;
  // No event here; with the target cleared, IsRepairerHasTargetDecision stops holding.
  if (!IsValidRepairTarget(frame, repairer->target)) return repairer->ClearTarget();
  const auto position = PositionOf(frame, repairer->target);
  const auto range = GetRepairRange(self, *repairer);
  // targetDistance comes from the last update of RepairerSystem and is measured to the obstacle's
  // edge, so the unit stops by the same measure that the system repairs by.
  if (range < repairer->targetDistance) return MoveToTarget(self, range, position);
  TryStopMove(frame, self.entity);
  if (self.IsBodyRotatedTo(position))
    Work(self);
  else
    TrySetLookTarget(frame, self.entity, position);
}

void PassiveAIAction_RepairLeader::MoveToTarget(const SquadMember& self, FP /*repairRange*/,
                                                FPVector3 targetPosition) const {
  TrySetMoveTarget(self.frame, self.entity, targetPosition);
}

void PassiveAIAction_RepairMember::MoveToTarget(const SquadMember& self, FP repairRange,
                                                FPVector3 targetPosition) const {
  auto& frame = self.frame;
  const auto distance = LeaderDistanceDefault.Resolve(frame, self.entity);
  // Unlike the idle action, this keeps the target, since it was ordered.
  if (TryReturnToLeader(self, LeaderDistanceMax.Resolve(frame, self.entity), distance)) return;
  if (Distance(targetPosition, self.LeaderPosition()) <= distance + repairRange)
    TrySetMoveTarget(frame, self.entity, targetPosition);
}

void PassiveAIAction_SetSquadRepairTarget::Act(const SquadMember& self) const {
  // The ordered target may be a whole squad, in which case the system repairs its leader.
  if (auto* const repairer = self.Get<Repairer>()) repairer->target = self.squad.activeCommandTarget;
}

bool IsRepairerDecision::Holds(const SquadMember& self) const { return self.Get<Repairer>(); }

bool IsRepairerHasTargetDecision::Holds(const SquadMember& self) const {
  const auto* const repairer = self.Get<Repairer>();
  // Says only that a target is set, not that it can still be repaired.
  return repairer && repairer->target;
}

void PassiveAIAction_IdleRepairer::Visit(Fields& fields) {
  fields("LastDamageTimeAutoCheck", LastDamageTimeAutoCheck);
  fields("AutoRangeAdd", AutoRangeAdd);
  fields("TargetSearchRange", TargetSearchRange);
}

void PassiveAIAction_RepairIdle::Visit(Fields& fields) {
  fields("LeaderDistanceMax", LeaderDistanceMax);
  fields("LeaderDistanceDefault", LeaderDistanceDefault);
}

void PassiveAIAction_RepairMember::Visit(Fields& fields) {
  fields("LeaderDistanceMax", LeaderDistanceMax);
  fields("LeaderDistanceDefault", LeaderDistanceDefault);
}

}  // namespace game::simulation
