// What units do in covers and on their way there, and the stances of soldiers.
#pragma once

#include "simulation/behaviour/behaviour.h"
#include "simulation/squads/human_animator.h"

namespace game::simulation {

// Both are done for the whole squad by the first of its units that comes to it.
struct PassiveAIAction_InCover : PassiveAIAction {
  void Update(Frame& frame, EntityRef entity) const override;
};
struct PassiveAIAction_OutOfCover : PassiveAIAction {
  void Update(Frame& frame, EntityRef entity) const override;
};
struct PassiveAIAction_CheckCoverPosition : PassiveAIAction {};
struct PassiveAIAction_CoverIdle : PassiveAIAction {};

struct PassiveAIAction_SaveSquadCoverDestination : PassiveAIAction {
  BlackboardKey Key;
  void Visit(Fields& fields);
};

struct PassiveAIAction_SaveSquadExitDoor : PassiveAIAction {
  BlackboardKey Key;
  void Visit(Fields& fields);
};

struct PassiveAIAction_StandUp : PassiveAIAction {};

struct PassiveAIAction_SetHumanShape : PassiveAIAction {
  MovableShape Shape = MovableShape::None;
  HumanAnimationState State = HumanAnimationState::Idle;
  void Visit(Fields& fields);
};

struct PassiveAIAction_SetHumanShapePermission : PassiveAIAction {
  bool Crouch = false;
  bool Prone = false;
  void Visit(Fields& fields);
};

struct IsInCoverDecision : PassiveAIDecision {};

struct IsNearToCoverDecision : PassiveAIDecision {
  FP sqrDistance;
  AIParam<FPVector3> Destination;
  void Visit(Fields& fields);
};

struct IsCoverFool : PassiveAIDecision {};  // has no room left
struct IsCoverCapturedByEnemies : PassiveAIDecision {};

}  // namespace game::simulation
