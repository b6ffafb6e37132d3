// What state machines ask about a unit and its squad.
#pragma once

#include "simulation/behaviour/behaviour.h"
#include "simulation/model/comparison.h"
#include "simulation/movement/movable.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/unit.h"

namespace game::simulation {

struct CheckBlackboardBool : PassiveAIDecision {
  BlackboardKey Key;
  void Visit(Fields& fields);
};

struct CheckAIParamBool : PassiveAIDecision {
  AIParam<bool> Key;
  void Visit(Fields& fields);
};

struct CheckSquadDestinationDistance : PassiveAIDecision {
  AIParam<FPVector3> Destination;
  AIParam<FP> Distance;
  simulation::Comparison Comparison = simulation::Comparison::Equal;
  void Visit(Fields& fields);
};

struct IsPointInAttackRange : PassiveAIDecision {
  AIParam<FPVector3> Point;
  void Visit(Fields& fields);
};

struct MovableStateDecision : PassiveAIDecision {
  AIParam<State> DesiredValue = State::Stop;
  void Visit(Fields& fields);
};

struct UnitStateDecision : PassiveAIDecision {
  AIParam<UnitState> DesiredValue = UnitState::Retreat;
  void Visit(Fields& fields);
};

struct SquadCommandDecision : PassiveAIDecision {
  AIParam<UnitCommand> DesiredValue = UnitCommand::Stop;
  void Visit(Fields& fields);
};

struct IsDamagerDecision : PassiveAIDecision {};
struct IsDestinationReachedDecision : PassiveAIDecision {};
struct IsHasTargetDecision : PassiveAIDecision {};
struct IsLeaderDecision : PassiveAIDecision {};
struct IsLeaderRetreatingDecision : PassiveAIDecision {};
struct IsMovingDecision : PassiveAIDecision {};
struct IsRotateToTargetRequestedDecision : PassiveAIDecision {};
struct IsTargetInAttackRange : PassiveAIDecision {};
struct IsTargetRetreatingDecision : PassiveAIDecision {};
struct IsWeaponProhibited : PassiveAIDecision {};

}  // namespace game::simulation
