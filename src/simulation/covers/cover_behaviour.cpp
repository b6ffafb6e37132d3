/*
 * Steers single units inside a cover and on their way in or out, and decides whether a squad may
 * enter. For the way, a door is saved on the blackboard, and IsNearToCoverDecision compares the
 * squad's distance with a limit. Inside, CoverIdle gets a target through a search request, and
 * CheckCoverPosition keeps the unit in a slot that faces what it aims at. Both report by
 * triggering events rather than by changing the state themselves. Units share the slots through
 * CoverSlot::unitRef, so a unit that moves must take one slot and give up the other.
 */
#include "simulation/covers/cover_behaviour.h"

#include <algorithm>

#include "platform/core/fields.h"
#include "simulation/covers/cover_systems.h"
#include "simulation/flow/teams.h"
#include "simulation/model/math.h"
#include "simulation/squads/human_animator_systems.h"
#include "simulation/squads/signals.h"
#include "simulation/weapons/targets.h"

namespace game::simulation {
namespace {

// The cover that the squad was sent to.
const Cover* OrderedCover(const SquadMember& self) {
  // The target may also be something other than a cover, such as an enemy to attack; then the
  // result is null, as it is for a target that no longer exists.
  const auto target = self.squad.activeCommandTarget;
  return self.frame.IsValid(target) ? self.frame.Get<Cover>(target) : nullptr;
}

FPVector3 AimPoint(const Frame& frame, const Damager& damager) {
  // A target entity wins over a stored position, so a moving target is followed.
  return damager.target ? PositionOf(frame, damager.target) : damager.targetPosition;
}

// Where a squad in a cover wants to go, or zero.
FPVector3 PointOfInterest(const SquadMember& self) {
  const auto& squad = self.squad;
  switch (squad.activeCommand) {
    case UnitCommand::MoveDefensive:
    case UnitCommand::MoveAggressive:
    case UnitCommand::Retreat: return squad.activeCommandPosition;
    case UnitCommand::Attack:
      // A lost target gives zero, which the caller treats like an order without a destination.
      return self.frame.IsValid(squad.activeCommandTarget) ? PositionOf(self.frame, squad.activeCommandTarget)
                                                           : FPVector3();
    case UnitCommand::AttackOnArea: return squad.activeCommandAttackArea;
    default: return {};
  }
}

}  // namespace

void PassiveAIAction_CheckCoverPosition::Act(const SquadMember& self) const {
  auto& frame = self.frame;
  const auto* const coverable = self.GetOfSquad<Coverable>();
  if (!coverable) return;
  // The cover is gone, so there is no slot to fight from.
  if (!frame.IsValid(coverable->cover)) return self.Trigger(passive_ai_events::kAttackTargetLost);
  const auto* const cover = frame.Get<Cover>(coverable->cover);
  const auto* const place = frame.Get<Transform3D>(coverable->cover);
  if (!cover || !place) return;
  const auto slots = frame.Resolve(cover->slots);
  // The unit's slot isn't stored on the unit; it is found by looking for the unit among the slots.
  const auto own = std::ranges::find(slots.begin(), slots.end(), self.entity, &CoverSlot::unitRef);
  if (own == slots.end())
    return frame.Log(Severity::Error, "[PassiveAIAction_CheckCoverPosition] something going wrong check it");
  const auto* const damager = self.Get<Damager>();
  if (!damager) return;

  const auto target = AimPoint(frame, *damager);
  const auto yaw = place->rotation.EulerAngles().y;
  // The slot's angle is added to the cover's yaw, and the target must lie less than 90 degrees off
  // that facing, seen from the slot. With a yaw of 90 and an angle of 45 the slot faces 135: a
  // target at 180 is 45 off and passes, one at 240 is 105 off and fails.
  const auto facesTarget = [&](const CoverSlot& slot) {
    const auto facing = FPQuaternion::Yaw(yaw + slot.angle) * FPVector3::Forward();
    return AngleDegrees(facing, target - place->ToWorld(slot.position)) < 90;
  };
  if (facesTarget(*own)) return;
  // Takes the first free slot in list order, not the nearest. A slot whose unit no longer exists
  // counts as free.
  const auto better = std::find_if(slots.begin(), slots.end(), [&](const CoverSlot& slot) {
    return !frame.IsValid(slot.unitRef) && facesTarget(slot);
  });
  // No free slot faces the target, so the unit stays where it is and gives the target up.
  if (better == slots.end()) return self.Trigger(passive_ai_events::kAttackTargetLost);
  // Claiming the new slot and clearing the old one belong together: otherwise the unit would hold
  // two slots, or none, and the search above would go wrong next time.
  better->unitRef = self.entity;
  own->unitRef = {};
  self.transform.position = place->ToWorld(better->position);
}

// Works in steps over several calls: place a search request, wait for its result, take the target
// over, then report it once it can be shot at.
void PassiveAIAction_CoverIdle::Act(const SquadMember& self) const {
  auto& frame = self.frame;
  auto* const damager = self.Get<Damager>();
  if (!damager) return;
  if (IsInViewRange(frame, self.entity, damager->target)) {
    // The target's parameters are still out of date, so range and sight are judged on a later
    // call.
    if (damager->targetParamsNeedUpdate) return;
    const auto position =
        damager->targetPosition != FPVector3() ? damager->targetPosition : PositionOf(frame, damager->target);
    if (self.IsWithin(damager->GetFireRange(frame), position) && damager->IsTargetInSight(frame))
      self.Trigger(passive_ai_events::kAttackTargetFound);
    // While the target stays in view no new search is started, even if it can't be hit yet.
    return;
  }
  if (const auto* const request = self.Get<DamagerTargetSearchRequest>()) {
    // The request is still open; placing another would replace it before it has an answer.
    if (!request->resultTargetRef) return;
    damager->SetTarget(frame, request->resultTargetRef);
    // Removed once used, so that losing this target later leads to a fresh search.
    frame.Remove<DamagerTargetSearchRequest>(self.entity);
    return;
  }
  auto request = DamagerTargetSearchRequest::Default(self.entity, self.entity, *damager, damager->GetFireRange(frame));
  request.lineOfSightCheckedFromSelf = true;
  // Keeps the outer range from falling below the fire range: with a range of 40, a rangeMax of 30
  // is raised to 40.
  request.rangeMax = Max(request.rangeMax, request.range);
  frame.Set(self.entity, request);
}

void PassiveAIAction_SaveSquadCoverDestination::Act(const SquadMember& self) const {
  auto& frame = self.frame;
  const auto target = self.squad.activeCommandTarget;
  const auto* const cover = OrderedCover(self);
  const auto* const place = frame.Get<Transform3D>(target);
  // Only an existing target without a Cover is an error. A target that has vanished is passed over
  // silently.
  if (frame.IsValid(target) && !cover)
    frame.Log(Severity::Error, "SaveSquadCoverDestination: squad.activeCommandTarget does not have Cover component");
  const auto position = self.transform.position;
  // Without a cover the unit's own position is saved, so the key gets a value in either case and
  // doesn't keep an old door.
  Blackboard::Set(frame, self.entity, Key,
                  cover && place ? FindNearestDoor(frame, *cover, *place, position) : position);
}

void PassiveAIAction_SaveSquadExitDoor::Act(const SquadMember& self) const {
  auto& frame = self.frame;
  const auto* const coverable = self.GetOfSquad<Coverable>();
  const auto* const cover = coverable && frame.IsValid(coverable->cover) ? frame.Get<Cover>(coverable->cover) : nullptr;
  const auto* const place = cover ? frame.Get<Transform3D>(coverable->cover) : nullptr;
  // Not in a cover that exists and has a place, so the key keeps its former value.
  if (!place) return;
  const auto point = PointOfInterest(self);
  // Zero means that the order names no destination, and the main door is used. Otherwise it is the
  // door nearest to the destination, not to the unit.
  Blackboard::Set(
      frame, self.entity, Key,
      point == FPVector3() ? GetMainDoor(frame, *cover, *place) : FindNearestDoor(frame, *cover, *place, point));
}

// Applies the shape directly, while the two actions below send signals and leave the change to
// their receivers.
void PassiveAIAction_StandUp::Act(const SquadMember& self) const {
  ApplyShape(self.frame, self.entity, MovableShape::Stand);
}

void PassiveAIAction_SetHumanShape::Act(const SquadMember& self) const {
  self.frame.Signal(&ISignalOnHumanChangePose::OnHumanChangePose, self.entity, Shape, State);
}

// Sends one signal for each stance, so both permissions are set anew, including those that are
// false.
void PassiveAIAction_SetHumanShapePermission::Act(const SquadMember& self) const {
  self.frame.Signal(&ISignalOnHumanPosePermission::OnHumanPosePermission, self.entity, MovableShape::Crouch, Crouch);
  self.frame.Signal(&ISignalOnHumanPosePermission::OnHumanPosePermission, self.entity, MovableShape::Prone, Prone);
}

bool IsInCoverDecision::Holds(const SquadMember& self) const {
  const auto* const coverable = self.GetOfSquad<Coverable>();
  return coverable && coverable->isInCover;
}

bool IsNearToCoverDecision::Holds(const SquadMember& self) const {
  const auto* const coverable = self.GetOfSquad<Coverable>();
  // A squad inside counts as near, whatever the distance to the saved destination.
  if (coverable && coverable->isInCover) return true;
  const auto* const squad = self.GetOfSquad<Transform3D>();
  // Measured from the squad's position, not the unit's, and in squares: a sqrDistance of 9 means
  // within 3, with the limit itself included.
  return squad && SquaredDistance(squad->position, Destination.Resolve(self.frame, self.entity)) <= sqrDistance;
}

bool IsCoverFool::Holds(const SquadMember& self) const {
  const auto* const coverable = self.GetOfSquad<Coverable>();
  const auto* const cover = OrderedCover(self);
  // A squad that is inside already counts towards the capacity, so a full cover is no bar to it.
  // With a capacity of 2 and two squads inside, a third gets true and those two get false.
  return !coverable || !cover || (IsFull(self.frame, *cover) && !coverable->isInCover);
}

bool IsCoverCapturedByEnemies::Holds(const SquadMember& self) const {
  const auto* const holder = self.frame.Get<PlayerComponent>(self.squad.activeCommandTarget);
  const auto* const owner = self.Get<PlayerComponent>();
  // Missing data counts as captured, so that entry is refused rather than tried.
  if (!self.GetOfSquad<Coverable>() || !OrderedCover(self) || !holder || !owner) return true;
  // A cover without a player is open to both sides, and one held by a teammate may be shared.
  return holder->value && !ArePlayersInSameTeam(self.frame, holder->value, owner->value);
}

void PassiveAIAction_SaveSquadCoverDestination::Visit(Fields& fields) { fields("Key", Key); }

void PassiveAIAction_SaveSquadExitDoor::Visit(Fields& fields) { fields("Key", Key); }

void PassiveAIAction_SetHumanShape::Visit(Fields& fields) {
  fields("Shape", Shape);
  fields("State", State);
}

void PassiveAIAction_SetHumanShapePermission::Visit(Fields& fields) {
  fields("Crouch", Crouch);
  fields("Prone", Prone);
}

void IsNearToCoverDecision::Visit(Fields& fields) {
  fields("sqrDistance", sqrDistance);
  fields("Destination", Destination);
}

}  // namespace game::simulation
