// How units fight: where they stand, on the move, and in defence of a squad that moves. Leaders and members of a squad
// have actions of their own.
#pragma once

#include "simulation/behaviour/behaviour.h"

namespace game::simulation {

struct PassiveAIAction_AttackBase : PassiveAIAction {};

struct PassiveAIAction_Attack : PassiveAIAction_AttackBase {
  FP MaxDistanceMultiplier = 2;
  AIParam<FP> LeaderDistanceDefault;
  void Visit(Fields& fields);
};

struct PassiveAIAction_AttackIdle : PassiveAIAction_AttackBase {
  FP MaxDistanceMultiplier = 2;
  AIParam<FP> LeaderDistanceDefault = FP(2);
  void Visit(Fields& fields);
};

struct PassiveAIAction_AttackShortstop : PassiveAIAction_AttackBase {
  AIParam<FP> LeaderDistanceMax;
  AIParam<FP> LeaderDistanceDefault;
  void Visit(Fields& fields);
};

struct PassiveAIAction_AttackInCover : PassiveAIAction_AttackBase {};
struct PassiveAIAction_ConcentrateFireSingleTarget : PassiveAIAction_AttackBase {};

// On the move

struct PassiveAIAction_AttackMoving : PassiveAIAction_AttackBase {
  BlackboardKey MoveSpeedFactor;
  AIParam<FP> MoveSpeedFactorAttack;
  void Visit(Fields& fields);
};

struct PassiveAIAction_MoveAggressiveLeader : PassiveAIAction_AttackMoving {};

struct PassiveAIAction_MoveDefensiveLeader : PassiveAIAction_AttackMoving {
  AIParam<bool> DefendEnabled;
  void Visit(Fields& fields);
};

struct PassiveAIAction_MoveAndAttackMember : PassiveAIAction_AttackMoving {};

// One member stops and covers the others.

struct PassiveAIAction_DefendMovingSquad : PassiveAIAction_AttackBase {};

struct PassiveAIAction_DefendMovingSquadStart : PassiveAIAction {
  AIParam<FP> TimerMax;  // seconds
  void Visit(Fields& fields);
};

struct PassiveAIAction_DefendMovingSquadUpdateParameters : PassiveAIAction {};
struct PassiveAIAction_DefendMovingSquadResetParameters : PassiveAIAction {};

}  // namespace game::simulation
