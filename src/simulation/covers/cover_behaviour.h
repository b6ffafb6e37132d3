// Behaviour of units in covers and on their way there, and the stances of soldiers.
#pragma once

#include "simulation/behaviour/behaviour.h"
#include "simulation/squads/human_animator.h"

namespace game::simulation {

// Both are done for the whole squad by the first of its units that comes to it.
struct PassiveAIAction_InCover : PassiveAIAction {
  // Sets isInCover, which makes the units that come later return early.
  void Act(const SquadMember& self) const override;
};

// Clears isInCover, which makes the units that come later return early.
struct PassiveAIAction_OutOfCover : PassiveAIAction {
  void Act(const SquadMember& self) const override;
};

// Moves the unit straight to another free slot when its own faces away from the target.
struct PassiveAIAction_CheckCoverPosition : PassiveAIAction {
  void Act(const SquadMember& self) const override;
};

// Looks for a target from within the cover, without leaving the slot.
struct PassiveAIAction_CoverIdle : PassiveAIAction {
  void Act(const SquadMember& self) const override;
};

struct PassiveAIAction_SaveSquadCoverDestination : PassiveAIAction {
  // Receives a door in world space, or the unit's own position if there is no cover.
  BlackboardKey Key;
  void Act(const SquadMember& self) const override;
  void Visit(Fields& fields);
};

struct PassiveAIAction_SaveSquadExitDoor : PassiveAIAction {
  // Receives a door in world space; left alone if the squad is in no cover.
  BlackboardKey Key;
  void Act(const SquadMember& self) const override;
  void Visit(Fields& fields);
};

struct PassiveAIAction_StandUp : PassiveAIAction {
  void Act(const SquadMember& self) const override;
};

struct PassiveAIAction_SetHumanShape : PassiveAIAction {
  MovableShape Shape = MovableShape::None;
  HumanAnimationState State = HumanAnimationState::Idle;
  void Act(const SquadMember& self) const override;
  void Visit(Fields& fields);
};

struct PassiveAIAction_SetHumanShapePermission : PassiveAIAction {
  bool Crouch = false;
  bool Prone = false;
  void Act(const SquadMember& self) const override;
  void Visit(Fields& fields);
};

struct IsInCoverDecision : PassiveAIDecision {
  bool Holds(const SquadMember& self) const override;
};

struct IsNearToCoverDecision : PassiveAIDecision {
  // The square of the distance, so 25 stands for 5.
  FP sqrDistance;
  // Resolved for the unit at each check, so it may change on the way.
  AIParam<FPVector3> Destination;
  bool Holds(const SquadMember& self) const override;
  void Visit(Fields& fields);
};

// The cover has no room left.
struct IsCoverFool : PassiveAIDecision {
  bool Holds(const SquadMember& self) const override;
  // A unit without a squad gets the same answer as one that can't enter.
  bool HoldsWithoutSquad() const override { return true; }
};

// Also holds when the cover or an owner can't be found, so false means that entry is open.
struct IsCoverCapturedByEnemies : PassiveAIDecision {
  bool Holds(const SquadMember& self) const override;
  bool HoldsWithoutSquad() const override { return true; }
};

}  // namespace game::simulation
