/*
 * Turns behaviour states into movement of units and squads. Followers are placed or sent to spots
 * around their leader, while the leader walks to a point himself or gives the whole squad a move
 * order. The remaining actions adjust stopping, speed and look direction, or store values on the
 * unit's blackboard for others to read. Distances and destinations that are AIParams are resolved
 * for the acting unit at each call.
 */
#include "simulation/behaviour/move_actions.h"

#include "platform/core/fields.h"
#include "simulation/movement/movable.h"
#include "simulation/movement/own_place.h"
#include "simulation/squads/squad_orders.h"

namespace game::simulation {
namespace {

// A unit whose leader is gone is not a follower either. The actions that use this can therefore
// read the leader's position without checking again.
bool IsFollower(const SquadMember& self) { return !self.IsLeader() && self.frame.IsValid(self.squad.leader); }

}  // namespace

void PassiveAIAction_Initialize::Act(const SquadMember& self) const {
  auto& frame = self.frame;
  // The position is set directly, without walking, so it happens only when the unit's blackboard
  // asks for it.
  if (IsFollower(self) && Blackboard::Get<bool>(frame, self.entity, blackboard_keys::kCalculateInitialPosition))
    self.transform.position =
        self.PlaceAround(self.LeaderPosition(), LeaderDistanceDefault.Resolve(frame, self.entity));
}

void PassiveAIAction_MoveToLeader::Act(const SquadMember& self) const {
  if (!IsFollower(self)) return;
  auto& frame = self.frame;
  const auto leader = self.LeaderPosition();
  const auto distance = LeaderDistanceMax.Resolve(frame, self.entity);
  // Height is ignored. With the default maximum of 2.5, a follower 2.4 away stays (5.76 <= 6.25),
  // and one 3 away gets a new place at distance 2. The gap between both values keeps it from
  // starting again at each small step of the leader.
  if (SquaredDistance(self.transform.position.XZ(), leader.XZ()) <= distance * distance) return;
  TrySetMoveTarget(frame, self.entity, self.PlaceAround(leader, LeaderDistanceDefault.Resolve(frame, self.entity)));
}

// Where the leader will be in the next tick.
void PassiveAIAction_MoveToSquadPosition::Act(const SquadMember& self) const {
  if (!IsFollower(self)) return;
  auto& frame = self.frame;
  auto center = self.LeaderPosition();
  const auto* const leader = frame.Get<Movable>(self.squad.leader);
  const auto* const transform = frame.Get<Transform3D>(self.squad.leader);
  // A moving leader is projected forward by one tick: at speed 5 and a tick of 0.1 seconds the
  // centre lies 0.5 ahead of him. For a standing leader his present position is used.
  if (leader && transform && leader->stats.IsMoving())
    center += transform->Forward() * leader->stats.movement.moveSpeed * frame.DeltaTime();
  // Unlike MoveToLeader there is no minimum distance, so the target is renewed at each call.
  TrySetMoveTarget(frame, self.entity, self.PlaceAround(center, LeaderDistanceDefault.Resolve(frame, self.entity)));
}

void PassiveAIAction_MoveToPoint::Act(const SquadMember& self) const {
  if (!self.IsLeader()) return;
  auto& frame = self.frame;
  const auto destination = Destination.Resolve(frame, self.entity);
  // The limit is already squared: a value of 2 means about 1.41 units. The test applies only when
  // SkipDistanceCheck is off, and a leader that is near enough then keeps his target and look
  // direction.
  if (!SkipDistanceCheck && SquaredDistance(destination.XZ(), self.transform.position.XZ()) <= _distanceSkipMaxSqr)
    return;
  // A look direction set earlier is reset before the walk begins.
  TrySetLookDirection(frame, self.entity, {});
  TrySetMoveTarget(frame, self.entity, destination);
}

void PassiveAIAction_SendSquadMoveCommand::Act(const SquadMember& self) const {
  if (!self.IsLeader()) return;
  const auto destination = Destination.Resolve(self.frame, self.entity);
  // This is an order to the squad, not a move target of one unit. It is given by the leader alone,
  // so it is not repeated for each member, and its target is the squad's own place found for the
  // destination.
  MoveTo(self.frame, self.unit.squad, {.target = FindOwnPlace(self.frame, self.unit.squad, destination)});
}

void PassiveAIAction_Stop::Act(const SquadMember& self) const {
  TryStopMove(self.frame, self.entity);
  if (ResetLookDirection) TrySetLookDirection(self.frame, self.entity, {});
}

void PassiveAIAction_MoveSpeedFactor::Act(const SquadMember& self) const {
  // Overwrites the factor instead of multiplying it, so repeated calls do not add up. Units
  // without a Movable are skipped.
  if (auto* const movable = self.Get<Movable>()) movable->stats.movement.moveSpeedMaxFactor = SquadModifier;
}

// The direction is read from the unit's own blackboard, so it has to be stored there for each unit
// before this runs.
void PassiveAIAction_SetLookDirection::Act(const SquadMember& self) const {
  TrySetLookDirection(self.frame, self.entity,
                      Blackboard::Get<FPVector3>(self.frame, self.entity, blackboard_keys::kSquadLookDirection));
}

void PassiveAIAction_UpdateLeaderDistance::Act(const SquadMember& self) const {
  // Measured with height, unlike the checks in MoveToLeader and MoveToPoint, so the two can differ
  // on slopes.
  Blackboard::Set(self.frame, self.entity, blackboard_keys::kLeaderDistance,
                  Distance(self.transform.position, self.LeaderPosition()));
}

void PassiveAIAction_UpdatePositionAnchor::Act(const SquadMember& self) const {
  // The anchor is the position of the squad entity, not that of the unit or its leader. Without a
  // squad transform the old anchor stays.
  if (const auto* const squad = self.GetOfSquad<Transform3D>())
    Blackboard::Set(self.frame, self.entity, blackboard_keys::kAnchorPosition, squad->position);
}

void PassiveAIAction_Initialize::Visit(Fields& fields) { fields("LeaderDistanceDefault", LeaderDistanceDefault); }

void PassiveAIAction_MoveToLeader::Visit(Fields& fields) {
  fields("LeaderDistanceMax", LeaderDistanceMax);
  fields("LeaderDistanceDefault", LeaderDistanceDefault);
}

void PassiveAIAction_MoveToSquadPosition::Visit(Fields& fields) {
  fields("LeaderDistanceDefault", LeaderDistanceDefault);
}

void PassiveAIAction_MoveToPoint::Visit(Fields& fields) {
  fields("Destination", Destination);
  fields("SkipDistanceCheck", SkipDistanceCheck);
  fields("_distanceSkipMaxSqr", _distanceSkipMaxSqr);
}

void PassiveAIAction_SendSquadMoveCommand::Visit(Fields& fields) { fields("Destination", Destination); }

void PassiveAIAction_Stop::Visit(Fields& fields) { fields("ResetLookDirection", ResetLookDirection); }

void PassiveAIAction_MoveSpeedFactor::Visit(Fields& fields) { fields("SquadModifier", SquadModifier); }

}  // namespace game::simulation
