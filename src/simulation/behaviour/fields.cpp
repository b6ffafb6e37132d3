// The lists of fields of this folder's records.
#include "platform/core/fields.h"
#include "simulation/behaviour/attack_actions.h"
#include "simulation/behaviour/decisions.h"
#include "simulation/behaviour/idle_actions.h"
#include "simulation/behaviour/move_actions.h"
#include "simulation/behaviour/state_actions.h"
#include "simulation/behaviour/unit_ai.h"

namespace game::simulation {

// Pairs each member with its name and hands both to the visitor. A member added to the record
// stays unknown to visitors until it gets a line here.
void PassiveAIInitializer::Visit(Fields& fields) {
  fields("BlackboardInitializer", BlackboardInitializer);
  fields("Config", Config);
  fields("Root", Root);
}

void AITask::Visit(Fields& fields) {
  fields("taskData", taskData);
  fields("target", target);
  fields("type", type);
  fields("value", value);
  fields("ignoreTaskTimer", ignoreTaskTimer);
}

// The task and its timer are listed side by side; the flag ignoreTaskTimer belongs to the task's
// own list above.
void UnitAI::Visit(Fields& fields) {
  fields("task", task);
  fields("taskTimer", taskTimer);
}

// The same two names appear in the idle variant below, but each type lists its own members, so a
// change to one list does not reach the other.
void PassiveAIAction_Attack::Visit(Fields& fields) {
  fields("MaxDistanceMultiplier", MaxDistanceMultiplier);
  fields("LeaderDistanceDefault", LeaderDistanceDefault);
}

void PassiveAIAction_AttackIdle::Visit(Fields& fields) {
  fields("MaxDistanceMultiplier", MaxDistanceMultiplier);
  fields("LeaderDistanceDefault", LeaderDistanceDefault);
}

// Unlike the two attacks above, this one has an upper leader distance instead of a distance
// multiplier.
void PassiveAIAction_AttackShortstop::Visit(Fields& fields) {
  fields("LeaderDistanceMax", LeaderDistanceMax);
  fields("LeaderDistanceDefault", LeaderDistanceDefault);
}

// MoveSpeedFactor is the blackboard key under which the squad's factor is stored, while
// MoveSpeedFactorAttack is the value written there when a unit of the squad is firing.
void PassiveAIAction_AttackMoving::Visit(Fields& fields) {
  fields("MoveSpeedFactor", MoveSpeedFactor);
  fields("MoveSpeedFactorAttack", MoveSpeedFactorAttack);
}

void PassiveAIAction_MoveDefensiveLeader::Visit(Fields& fields) {
  // The fields of the base come first, then the own one. The call must be qualified, because this
  // Visit hides that of the base and an unqualified call would recurse without end.
  PassiveAIAction_AttackMoving::Visit(fields);
  fields("DefendEnabled", DefendEnabled);
}

// This one time sets both the length of the defence and, with a fixed pause added, the cooldown
// after which the unit may be chosen again.
void PassiveAIAction_DefendMovingSquadStart::Visit(Fields& fields) { fields("TimerMax", TimerMax); }

void CheckBlackboardBool::Visit(Fields& fields) { fields("Key", Key); }

void CheckAIParamBool::Visit(Fields& fields) { fields("Key", Key); }

// Distance is listed as a plain distance; the decision squares it itself, so it must not be given
// squared.
void CheckSquadDestinationDistance::Visit(Fields& fields) {
  fields("Destination", Destination);
  fields("Distance", Distance);
  fields("Comparison", Comparison);
}

void IsPointInAttackRange::Visit(Fields& fields) { fields("Point", Point); }

void MovableStateDecision::Visit(Fields& fields) { fields("DesiredValue", DesiredValue); }

void UnitStateDecision::Visit(Fields& fields) { fields("DesiredValue", DesiredValue); }

void SquadCommandDecision::Visit(Fields& fields) { fields("DesiredValue", DesiredValue); }

// The first two belong together: the number of seconds after damage to the squad, and the range
// added within that time. TargetSearchRange is added to the search of members other than the
// leader.
void PassiveAIAction_IdleDamager::Visit(Fields& fields) {
  fields("LastDamageTimeAgroCheck", LastDamageTimeAgroCheck);
  fields("DamageAgroRangeAdd", DamageAgroRangeAdd);
  fields("TargetSearchRange", TargetSearchRange);
}

// Despite its name, the value widens the one search that a member makes after losing its target; a
// leader's search does not use it.
void PassiveAIAction_IdleDamagerLostTargetOnce::Visit(Fields& fields) { fields("LeaderDistance", LeaderDistance); }

// Delay is compared with the time of the unit's state machine agent, and SearchRadius limits both
// capture points and resource packages.
void PassiveAIAction_IdleConqueror::Visit(Fields& fields) {
  fields("Delay", Delay);
  fields("SearchRadius", SearchRadius);
}

// Holds the key of the blackboard entry with the last seen ratio, not the ratio itself.
void PassiveAIAction_ReactToDamageTaken::Visit(Fields& fields) { fields("HealthRatio", HealthRatio); }

void PassiveAIAction_Initialize::Visit(Fields& fields) { fields("LeaderDistanceDefault", LeaderDistanceDefault); }

// The maximum decides when a follower starts to walk, and the default is how far from the leader
// its new place is. The maximum should stay the larger one, or a follower that has arrived would
// be sent off again.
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
  fields("distanceSkipMaxSqr", distanceSkipMaxSqr);
}

void PassiveAIAction_SendSquadMoveCommand::Visit(Fields& fields) { fields("Destination", Destination); }

void PassiveAIAction_Stop::Visit(Fields& fields) { fields("ResetLookDirection", ResetLookDirection); }

// The value is written to the unit's maximum speed factor as it is, so 1 leaves the speed
// unscaled.
void PassiveAIAction_MoveSpeedFactor::Visit(Fields& fields) { fields("SquadModifier", SquadModifier); }

void PassiveAIAction_SaveAttackTargetPosition::Visit(Fields& fields) {
  fields("SaveTargetPosition", SaveTargetPosition);
}

void PassiveAIAction_SaveMovableTargetAsDestination::Visit(Fields& fields) { fields("Key", Key); }

void PassiveAIAction_SaveSquadMoveDestination::Visit(Fields& fields) { fields("Key", Key); }

// Both ends of the transfer are listed, the source before the goal.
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
