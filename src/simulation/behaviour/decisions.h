// Decisions of state machines about a unit and its squad.
#pragma once

#include "simulation/behaviour/behaviour.h"
#include "simulation/model/comparison.h"
#include "simulation/movement/movable.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/unit.h"

namespace game::simulation {

// Key is looked up on the blackboard of the unit that is asked, so members of one squad can get
// different answers.
struct CheckBlackboardBool : PassiveAIDecision {
  BlackboardKey Key;
  bool Holds(const SquadMember& self) const override;
  void Visit(Fields& fields);
};

// Differs from CheckBlackboardBool in that the value comes through an AIParam, which is resolved
// for the unit.
struct CheckAIParamBool : PassiveAIDecision {
  AIParam<bool> Key;
  bool Holds(const SquadMember& self) const override;
  void Visit(Fields& fields);
};

// Measures from the squad's leader to Destination, although both parameters are resolved for the
// unit that is asked.
struct CheckSquadDestinationDistance : PassiveAIDecision {
  AIParam<FPVector3> Destination;
  AIParam<FP> Distance;
  // The default accepts every distance up to and including Distance. The type is qualified because
  // the member has the same name.
  simulation::Comparison Comparison = simulation::Comparison::Equal;
  bool Holds(const SquadMember& self) const override;
  void Visit(Fields& fields);
};

// The range is that of the leader's Damager, so a member with a longer or shorter range gets the
// same answer for the same point.
struct IsPointInAttackRange : PassiveAIDecision {
  AIParam<FPVector3> Point;
  bool Holds(const SquadMember& self) const override;
  void Visit(Fields& fields);
};

struct MovableStateDecision : PassiveAIDecision {
  AIParam<State> DesiredValue = State::Stop;
  bool Holds(const SquadMember& self) const override;
  void Visit(Fields& fields);
};

// Compares the state kept in Unit; MovableStateDecision compares the one kept in the movement
// stats. The two are separate values.
struct UnitStateDecision : PassiveAIDecision {
  AIParam<UnitState> DesiredValue = UnitState::Retreat;
  bool Holds(const SquadMember& self) const override;
  void Visit(Fields& fields);
};

// Compares the command that is active for the whole squad, not what this unit is doing.
struct SquadCommandDecision : PassiveAIDecision {
  AIParam<UnitCommand> DesiredValue = UnitCommand::Stop;
  bool Holds(const SquadMember& self) const override;
  void Visit(Fields& fields);
};

struct IsDamagerDecision : PassiveAIDecision {
  bool Holds(const SquadMember& self) const override;
};

// For a follower it needs both: the unit itself has stopped and the leader has arrived.
struct IsDestinationReachedDecision : PassiveAIDecision {
  bool Holds(const SquadMember& self) const override;
};

struct IsHasTargetDecision : PassiveAIDecision {
  bool Holds(const SquadMember& self) const override;
};

struct IsLeaderDecision : PassiveAIDecision {
  bool Holds(const SquadMember& self) const override;
};

struct IsLeaderRetreatingDecision : PassiveAIDecision {
  bool Holds(const SquadMember& self) const override;
  // Agrees with Holds, which also answers true when there is no leader.
  bool HoldsWithoutSquad() const override { return true; }
};

struct IsMovingDecision : PassiveAIDecision {
  bool Holds(const SquadMember& self) const override;
};

struct IsRotateToTargetRequestedDecision : PassiveAIDecision {
  bool Holds(const SquadMember& self) const override;
};

struct IsTargetInAttackRange : PassiveAIDecision {
  bool Holds(const SquadMember& self) const override;
};

// Looks at the unit's own target, while IsTargetInAttackRange looks at the target of the squad's
// command.
struct IsTargetRetreatingDecision : PassiveAIDecision {
  bool Holds(const SquadMember& self) const override;
};

struct IsWeaponProhibited : PassiveAIDecision {
  bool Holds(const SquadMember& self) const override;
  // Agrees with Holds, which answers true when the squad has no cover.
  bool HoldsWithoutSquad() const override { return true; }
};

}  // namespace game::simulation
