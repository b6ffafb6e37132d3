// Actions by which leaders and members of squads walk and look around.
#pragma once

#include "simulation/behaviour/behaviour.h"

namespace game::simulation {

// Acts on followers only, and only if the flag for calculating the initial position is set on
// their blackboard.
struct PassiveAIAction_Initialize : PassiveAIAction {
  AIParam<FP> LeaderDistanceDefault;
  void Act(const SquadMember& self) const override;
  void Visit(Fields& fields);
};

// Lets a follower stand until the leader has gone too far, then sends it near him again.
struct PassiveAIAction_MoveToLeader : PassiveAIAction {
  AIParam<FP> LeaderDistanceMax = 2.5_fp;
  AIParam<FP> LeaderDistanceDefault = FP(2);
  void Act(const SquadMember& self) const override;
  void Visit(Fields& fields);
};

// Keeps a follower close to a walking leader by aiming at where he is about to be.
struct PassiveAIAction_MoveToSquadPosition : PassiveAIAction {
  AIParam<FP> LeaderDistanceDefault = FP(2);
  void Act(const SquadMember& self) const override;
  void Visit(Fields& fields);
};

// Walks the leader alone; followers are not given a target here.
struct PassiveAIAction_MoveToPoint : PassiveAIAction {
  AIParam<FPVector3> Destination;
  // True leaves out the distance test, so the leader is sent even to a point right beside him.
  bool SkipDistanceCheck = true;
  // A squared distance, compared without squaring it again.
  FP _distanceSkipMaxSqr = 2;
  void Act(const SquadMember& self) const override;
  void Visit(Fields& fields);
};

// Unlike MoveToPoint, this goes through a squad order and so concerns all of the squad.
struct PassiveAIAction_SendSquadMoveCommand : PassiveAIAction {
  AIParam<FPVector3> Destination;
  void Act(const SquadMember& self) const override;
  void Visit(Fields& fields);
};

struct PassiveAIAction_Stop : PassiveAIAction {
  // Set it to false for a unit that should stop but keep looking where it looks.
  bool ResetLookDirection = true;
  void Act(const SquadMember& self) const override;
  void Visit(Fields& fields);
};

// The factor remains on the unit after the state ends, until something else writes it.
struct PassiveAIAction_MoveSpeedFactor : PassiveAIAction {
  FP SquadModifier = 1;
  void Act(const SquadMember& self) const override;
  void Visit(Fields& fields);
};

// Only marks a state: the order itself moves the squad.
struct PassiveAIAction_Retreat : PassiveAIAction {
  void Act(const SquadMember&) const override {}
};

struct PassiveAIAction_SetLookDirection : PassiveAIAction {
  void Act(const SquadMember& self) const override;
};

// Stores a snapshot, which is only as fresh as the last call.
struct PassiveAIAction_UpdateLeaderDistance : PassiveAIAction {
  void Act(const SquadMember& self) const override;
};

struct PassiveAIAction_UpdatePositionAnchor : PassiveAIAction {
  void Act(const SquadMember& self) const override;
};

}  // namespace game::simulation
