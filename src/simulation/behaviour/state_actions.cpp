/*
 * Runs the small actions that link a squad's current order, a unit's Damager and the unit's
 * blackboard. Each Act gets a SquadMember and reads or writes through it, so the actions hold
 * nothing but their parameters. They don't call each other: what one of them saves under a
 * blackboard key, another can pick up by that key. The Visit methods at the end name the
 * parameters.
 */
#include "simulation/behaviour/state_actions.h"

#include "platform/core/fields.h"
#include "simulation/movement/movable.h"
#include "simulation/squads/squad_lookup.h"

namespace game::simulation {
namespace {

// At what the squad was ordered to attack: an entity, or a place.
void TakeOrderedTarget(const SquadMember& self, Damager& damager, bool isPoint) {
  // Whatever the order holds goes to the damager as it is; neither the area nor the target is
  // checked here.
  if (isPoint)
    damager.SetTarget(self.squad.activeCommandAttackArea);
  else
    damager.SetTarget(self.frame, self.squad.activeCommandTarget);
}

// A unit without a Damager has nothing to clear and is passed over.
void ClearTarget(const SquadMember& self, DamagerClearTargetOptions options) {
  if (auto* const damager = self.Get<Damager>()) damager->ClearTarget(self.frame, options);
}

}  // namespace

AIValue SquadAttackAreaFunction::Evaluate(Frame& frame, EntityRef entity) const {
  const auto* const squad = SquadOf(frame, entity);
  // An entity without a squad yields a default vector instead of no value.
  return squad ? squad->activeCommandAttackArea : FPVector3();
}

void PassiveAIAction_SaveAttackTargetPosition::Act(const SquadMember& self) const {
  // If the target is gone or has no Transform3D, the key keeps what it held before.
  if (const auto* const target = self.frame.Get<Transform3D>(self.squad.activeCommandTarget))
    Blackboard::Set(self.frame, self.entity, SaveTargetPosition, target->position);
}

void PassiveAIAction_SaveMovableTargetAsDestination::Act(const SquadMember& self) const {
  // Without a Movable nothing is written, so an older destination stays under the key.
  if (const auto* const movable = self.Get<Movable>())
    Blackboard::Set(self.frame, self.entity, Key, movable->stats.moveTarget);
}

void PassiveAIAction_SaveSquadMoveDestination::Act(const SquadMember& self) const {
  Blackboard::Set(self.frame, self.entity, Key, self.squad.activeCommandPosition);
}

void PassiveAIAction_SaveSquadLookDirection::Act(const SquadMember& self) const {
  Blackboard::Set(self.frame, self.entity, blackboard_keys::kSquadLookDirection, self.squad.activeCommandLookDirection);
}

void PassiveAIAction_TransferVector3Value::Act(const SquadMember& self) const {
  // The value is read as an FPVector3, so From has to be a key that holds one.
  Blackboard::Set(self.frame, self.entity, To, Blackboard::Get<FPVector3>(self.frame, self.entity, From));
}

void SetBlackboardBool::Act(const SquadMember& self) const { Blackboard::Set(self.frame, self.entity, Key, Value); }

void PassiveAIAction_SetDamagerParams::Act(const SquadMember& self) const {
  // Written whether true or false, so the same action can switch the automatic subweapons on and
  // off.
  if (auto* const damager = self.Get<Damager>()) damager->automaticSubweapons = SubWeaponsAuto;
}

void PassiveAIAction_SetSquadAttackTarget::Act(const SquadMember& self) const {
  auto* const damager = self.Get<Damager>();
  // Without a damager there is no rotate request either, even if the order names a target.
  if (!damager) return;
  // A unit that is ordered to attack the target that it has already may still have to turn to it.
  const auto* const current = self.frame.Get<Unit>(damager->target);
  const auto* const ordered = self.frame.Get<Unit>(self.squad.activeCommandTarget);
  // Has to come before TakeOrderedTarget, because afterwards the damager would already hold the
  // ordered target and the comparison would always match. The same squad is enough: if the damager
  // aims at one member and the order names another member of that squad, the unit is still asked
  // to turn. A place never asks for it here.
  if (!TargetIsPoint &&
      (damager->target == self.squad.activeCommandTarget || (current && ordered && current->squad == ordered->squad)))
    Blackboard::Set(self.frame, self.entity, blackboard_keys::kRotateToTargetRequested, true);
  // The target is handed over even when it is the same as before.
  TakeOrderedTarget(self, *damager, TargetIsPoint);
}

void PassiveAIAction_SetSquadAttackTargetInCover::Act(const SquadMember& self) const {
  if (auto* const damager = self.Get<Damager>()) TakeOrderedTarget(self, *damager, TargetIsPoint);
}

void PassiveAIAction_SetUnitState::Act(const SquadMember& self) const {
  // The state belongs to the unit alone; other members of the squad change only when they run the
  // action themselves.
  self.unit.state = State.Resolve(self.frame, self.entity);
}

void PassiveAIAction_ClearAttackTarget::Act(const SquadMember& self) const {
  ClearTarget(self, OnlyWeapons ? DamagerClearTargetOptions::Weapons : DamagerClearTargetOptions::All);
}

void PassiveAIAction_ClearDamagerTarget::Act(const SquadMember& self) const { ClearTarget(self, Options); }

// The order is the squad's, so its target is gone for every member, and a later
// PassiveAIAction_SetSquadAttackTarget finds an empty one.
void PassiveAIAction_ClearCommandTarget::Act(const SquadMember& self) const { self.squad.activeCommandTarget = {}; }

void PassiveAIAction_ClearRotateToTargetRequest::Act(const SquadMember& self) const {
  Blackboard::Set(self.frame, self.entity, blackboard_keys::kRotateToTargetRequested, false);
}

void PassiveAIAction_ClearTargetSearchRequest::Act(const SquadMember& self) const {
  // The request is a component on the unit and not a blackboard value, so it is withdrawn by
  // removing it.
  self.frame.Remove<DamagerTargetSearchRequest>(self.entity);
}

void PassiveAIAction_TriggerEvent::Act(const SquadMember& self) const { self.Trigger(Key.value); }

// The quoted name is independent of the member: renaming the member alone doesn't change what the
// visitor sees.
void PassiveAIAction_SaveAttackTargetPosition::Visit(Fields& fields) {
  fields("SaveTargetPosition", SaveTargetPosition);
}

void PassiveAIAction_SaveMovableTargetAsDestination::Visit(Fields& fields) { fields("Key", Key); }

void PassiveAIAction_SaveSquadMoveDestination::Visit(Fields& fields) { fields("Key", Key); }

void PassiveAIAction_TransferVector3Value::Visit(Fields& fields) {
  fields("From", From);
  fields("To", To);
}

void SetBlackboardBool::Visit(Fields& fields) {
  fields("Key", Key);
  fields("Value", Value);
}

void PassiveAIAction_SetDamagerParams::Visit(Fields& fields) { fields("SubWeaponsAuto", SubWeaponsAuto); }

void PassiveAIAction_SetSquadAttackTarget::Visit(Fields& fields) { fields("TargetIsPoint", TargetIsPoint); }

void PassiveAIAction_SetSquadAttackTargetInCover::Visit(Fields& fields) { fields("TargetIsPoint", TargetIsPoint); }

void PassiveAIAction_SetUnitState::Visit(Fields& fields) { fields("State", State); }

void PassiveAIAction_ClearAttackTarget::Visit(Fields& fields) { fields("OnlyWeapons", OnlyWeapons); }

void PassiveAIAction_ClearDamagerTarget::Visit(Fields& fields) { fields("Options", Options); }

void PassiveAIAction_TriggerEvent::Visit(Fields& fields) { fields("Key", Key); }

}  // namespace game::simulation
