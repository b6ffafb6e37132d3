// Actions of units that fight: where they stand, on the move, and in defence of a squad that moves. Leaders and members
// of a squad have actions of their own.
#pragma once

#include "simulation/behaviour/behaviour.h"
#include "simulation/weapons/targets.h"

namespace game::simulation {

// A unit with weapons, and what all actions do with them.
struct Fighter : SquadMember {
  Damager& damager;

  bool HasUsableTarget() const { return IsInViewRange(frame, entity, damager.target); }
  FPVector3 GetTargetPosition() const;  // of the target entity, or the place that it shoots at
  bool CanReach(FPVector3 position) const { return IsWithin(damager.GetFireRange(frame), position); }
  bool CanHitAt(FPVector3 position) const;  // its weapon reaches the target there
  bool CanFireAt(FPVector3 position) const { return CanHitAt(position) && damager.IsTargetInSight(frame); }

  // Some weapons turn only so far: then the whole unit has to face its target.
  bool NeedsToRotateBodyBeforeAim() const;

  void Attack() const;  // aims and, once that is done, shoots
  void HoldFire() const;
  void ForgetTarget() const;
  // The best target around that can be hit as `params` say.
  EntityRef Search(const AttackTargetSearchParams& params) const;
  // Walks back to its place when it is farther from the leader than a multiple of its usual distance.
  bool TryReturnToLeader(FP defaultDistance, FP maxDistanceMultiplier) const;
};

struct PassiveAIAction_AttackBase : PassiveAIAction {
  void Act(const SquadMember& self) const override;  // without weapons there is no fight
  virtual void Fight(const Fighter& self) const = 0;
};

// Goes for its target, however far that is. Members stay with their leader.
struct PassiveAIAction_Attack : PassiveAIAction_AttackBase {
  FP MaxDistanceMultiplier = 2;
  AIParam<FP> LeaderDistanceDefault;
  void Fight(const Fighter& self) const override;
  void Visit(Fields& fields);
};

// Fights around the squad's post, and lets go of what is too far from there.
struct PassiveAIAction_AttackIdle : PassiveAIAction_AttackBase {
  FP MaxDistanceMultiplier = 2;
  AIParam<FP> LeaderDistanceDefault = FP(2);
  void Fight(const Fighter& self) const override;
  void Visit(Fields& fields);
};

// The same on a short stop, with targets that it finds by itself.
struct PassiveAIAction_AttackShortstop : PassiveAIAction_AttackBase {
  AIParam<FP> LeaderDistanceMax;
  AIParam<FP> LeaderDistanceDefault;
  void Fight(const Fighter& self) const override;
  void Visit(Fields& fields);
};

// Fights without taking a step.
struct PassiveAIAction_AttackInCover : PassiveAIAction_AttackBase {
  void Fight(const Fighter& self) const override;
};

// Fires all its weapons at one target.
struct PassiveAIAction_ConcentrateFireSingleTarget : PassiveAIAction_AttackBase {
  void Fight(const Fighter& self) const override;
};

// Actions of units on the move

struct PassiveAIAction_AttackMoving : PassiveAIAction {
  BlackboardKey MoveSpeedFactor;
  AIParam<FP> MoveSpeedFactorAttack = FP(1);
  void Visit(Fields& fields);

 protected:
  // Tells all units how fast the squad is to go. Says whether any of them shoots.
  bool CoordinateSquadMoveAndAttackSpeedMoveFactor(const SquadMember& self) const;
};

// Doesn't shoot, but stops the squad when it finds a target.
struct PassiveAIAction_MoveAggressiveLeader : PassiveAIAction_AttackMoving {
  void Act(const SquadMember& self) const override;
};

// Shoots on the way or, when no unit can, lets one member stop and cover the others.
struct PassiveAIAction_MoveDefensiveLeader : PassiveAIAction_AttackMoving {
  AIParam<bool> DefendEnabled;
  void Act(const SquadMember& self) const override;
  void Visit(Fields& fields);

 private:
  void CoordinateStopAndAttackBehaviour(const SquadMember& self) const;
};

struct PassiveAIAction_MoveAndAttackMember : PassiveAIAction_AttackMoving {
  void Act(const SquadMember& self) const override;
};

// The member that stops and covers the others.

struct PassiveAIAction_DefendMovingSquad : PassiveAIAction_AttackBase {
  void Fight(const Fighter& self) const override;
};

struct PassiveAIAction_DefendMovingSquadStart : PassiveAIAction {
  AIParam<FP> TimerMax;  // seconds
  void Act(const SquadMember& self) const override;
  void Visit(Fields& fields);
};

struct PassiveAIAction_DefendMovingSquadUpdateParameters : PassiveAIAction {
  void Act(const SquadMember& self) const override;
};

struct PassiveAIAction_DefendMovingSquadResetParameters : PassiveAIAction {
  void Act(const SquadMember& self) const override;
};

}  // namespace game::simulation
