/*
 * Answers yes-or-no questions about one unit and its squad. Each Holds looks at the SquadMember it
 * is given and at the frame behind it, and parameters kept as AIParam are resolved for that unit
 * at the moment of asking. Missing components or entities mostly give false, but a missing leader
 * counts as retreating and a missing weapon or cover counts as prohibited. Both attack range
 * checks go through CanLeaderReach, so they measure from the leader and not from the unit that was
 * asked.
 */
#include "simulation/behaviour/decisions.h"

#include <algorithm>

#include "platform/core/fields.h"
#include "simulation/covers/cover.h"
#include "simulation/covers/cover_data.h"
#include "simulation/weapons/damager.h"
#include "simulation/weapons/weapon.h"

namespace game::simulation {
namespace {

// All units of a squad answer alike: what counts is the leader, and how far he can shoot.
bool CanLeaderReach(const SquadMember& self, FPVector3 point) {
  // The leader may be gone while his squad still refers to him, so the reference is checked before
  // his Damager is read.
  const auto& frame = self.frame;
  const auto* const damager = frame.IsValid(self.squad.leader) ? frame.Get<Damager>(self.squad.leader) : nullptr;
  const auto range = damager ? damager->GetFireRange(frame) : 0;
  // Squares are compared, which spares a square root: with a range of 5, a point 4 away gives 16
  // <= 25 and is reached. The test of damager is still needed, because the fallback range of 0
  // would accept a point exactly at the leader's position.
  return damager && SquaredDistance(self.LeaderPosition(), point) <= range * range;
}

}  // namespace

bool CheckBlackboardBool::Holds(const SquadMember& self) const {
  return Blackboard::Get<bool>(self.frame, self.entity, Key);
}

bool CheckAIParamBool::Holds(const SquadMember& self) const { return Key.Resolve(self.frame, self.entity); }

bool CheckSquadDestinationDistance::Holds(const SquadMember& self) const {
  // Without a leader there is no position to measure from, so the answer is false whatever the
  // Comparison is.
  if (!self.frame.IsValid(self.squad.leader)) return false;
  const auto distance = Distance.Resolve(self.frame, self.entity);
  const auto away = SquaredDistance(self.LeaderPosition(), Destination.Resolve(self.frame, self.entity));
  // An exact match of distances would hardly ever occur, so Equal is taken as "no farther than".
  // With Distance 3 and the leader 2 away, 4 <= 9 holds. The other comparisons pass unchanged, and
  // both sides are squared.
  const bool isEqual = Comparison == simulation::Comparison::Equal;
  return Compare(away, isEqual ? simulation::Comparison::LessOrEqual : Comparison, distance * distance);
}

bool IsPointInAttackRange::Holds(const SquadMember& self) const {
  return CanLeaderReach(self, Point.Resolve(self.frame, self.entity));
}

bool MovableStateDecision::Holds(const SquadMember& self) const {
  // A unit that cannot move has no state to compare, so it matches no DesiredValue.
  const auto* const movable = self.Get<Movable>();
  return movable && movable->stats.state == DesiredValue.Resolve(self.frame, self.entity);
}

bool UnitStateDecision::Holds(const SquadMember& self) const {
  return self.unit.state == DesiredValue.Resolve(self.frame, self.entity);
}

bool SquadCommandDecision::Holds(const SquadMember& self) const {
  return self.squad.activeCommand == DesiredValue.Resolve(self.frame, self.entity);
}

bool IsDamagerDecision::Holds(const SquadMember& self) const { return self.Get<Damager>(); }

// Members have arrived when they stand and their leader has.
bool IsDestinationReachedDecision::Holds(const SquadMember& self) const {
  const auto* const movable = self.Get<Movable>();
  if (!movable || movable->stats.IsMoving()) return false;
  // A leader or a lone unit must stand exactly on its move target; height is ignored. Standing
  // still somewhere else, for example after being stopped on the way, is not an arrival.
  if (self.IsLeader() || self.squad.IsOneUnitSquad()) return movable->stats.moveTarget == self.transform.position.XZ();
  // A follower's own move target is not compared. It asks the same decision of the leader, who is
  // answered by the branch above.
  return self.squad.leader && Decide(self.frame, self.squad.leader);
}

bool IsHasTargetDecision::Holds(const SquadMember& self) const {
  const auto* const damager = self.Get<Damager>();
  // Tells only that a target is set, not that it can be seen or reached.
  return damager && damager->target;
}

bool IsLeaderDecision::Holds(const SquadMember& self) const { return self.IsLeader(); }

bool IsLeaderRetreatingDecision::Holds(const SquadMember& self) const {
  const auto* const leader = self.frame.IsValid(self.squad.leader) ? self.frame.Get<Unit>(self.squad.leader) : nullptr;
  // A squad whose leader is gone is treated as retreating, so true does not prove that a leader in
  // that state exists.
  return !leader || leader->state == UnitState::Retreat;
}

bool IsMovingDecision::Holds(const SquadMember& self) const {
  const auto* const movable = self.Get<Movable>();
  return movable && movable->stats.IsMoving();
}

bool IsRotateToTargetRequestedDecision::Holds(const SquadMember& self) const {
  return Blackboard::Get<bool>(self.frame, self.entity, blackboard_keys::kRotateToTargetRequested);
}

bool IsTargetInAttackRange::Holds(const SquadMember& self) const {
  // This is the target of the squad's order, not the one that the unit's own Damager aims at.
  const auto target = self.squad.activeCommandTarget;
  const auto* const transform = self.frame.IsValid(target) ? self.frame.Get<Transform3D>(target) : nullptr;
  return transform && CanLeaderReach(self, transform->position);
}

bool IsTargetRetreatingDecision::Holds(const SquadMember& self) const {
  const auto* const damager = self.Get<Damager>();
  // Here the unit's own target counts. No Damager, a vanished target or a target that is not a
  // Unit all give false.
  const auto* const target =
      damager && self.frame.IsValid(damager->target) ? self.frame.Get<Unit>(damager->target) : nullptr;
  return target && target->state == UnitState::Retreat;
}

bool IsWeaponProhibited::Holds(const SquadMember& self) const {
  const auto& frame = self.frame;
  const auto* const damager = self.Get<Damager>();
  const auto* const weapon = damager ? frame.Get<Weapon>(damager->mainWeaponEntity) : nullptr;
  const auto* const coverable = self.GetOfSquad<Coverable>();
  const auto* const cover = coverable && frame.IsValid(coverable->cover) ? frame.Get<Cover>(coverable->cover) : nullptr;
  // Without a main weapon or a valid cover of the squad the answer is true, so true does not
  // always mean that the weapon is on the cover's list.
  if (!weapon || !cover) return true;
  const auto* const data = frame.Find(cover->coverData);
  // From here the default is the opposite: a cover whose data is not found prohibits nothing.
  return data && std::ranges::find(data->prohibitedWeapons, weapon->assetConfId) != data->prohibitedWeapons.end();
}

void CheckBlackboardBool::Visit(Fields& fields) { fields("Key", Key); }

void CheckAIParamBool::Visit(Fields& fields) { fields("Key", Key); }

void CheckSquadDestinationDistance::Visit(Fields& fields) {
  fields("Destination", Destination);
  fields("Distance", Distance);
  fields("Comparison", Comparison);
}

void IsPointInAttackRange::Visit(Fields& fields) { fields("Point", Point); }

void MovableStateDecision::Visit(Fields& fields) { fields("DesiredValue", DesiredValue); }

void UnitStateDecision::Visit(Fields& fields) { fields("DesiredValue", DesiredValue); }

void SquadCommandDecision::Visit(Fields& fields) { fields("DesiredValue", DesiredValue); }

}  // namespace game::simulation
