// Actions by which units remember, forget and pass on what their other actions work with.
#pragma once

#include "simulation/behaviour/behaviour.h"
#include "simulation/squads/unit.h"
#include "simulation/weapons/damager.h"

namespace game::simulation {

// For parameters: the place that the squad is ordered to shell.
struct SquadAttackAreaFunction : AIFunction {
  // Looks up the entity's squad on each call, so the result follows the squad's current order.
  AIValue Evaluate(Frame& frame, EntityRef entity) const override;
  // There are no parameters to name.
  void Visit(Fields&) {}
};

// Lets later actions work with a place where the order names an entity.
struct PassiveAIAction_SaveAttackTargetPosition : PassiveAIAction {
  BlackboardKey SaveTargetPosition;
  void Act(const SquadMember& self) const override;
  void Visit(Fields& fields);
};

// Takes the unit's own moveTarget, whereas PassiveAIAction_SaveSquadMoveDestination takes the
// position in the squad's order.
struct PassiveAIAction_SaveMovableTargetAsDestination : PassiveAIAction {
  BlackboardKey Key;
  void Act(const SquadMember& self) const override;
  void Visit(Fields& fields);
};

struct PassiveAIAction_SaveSquadMoveDestination : PassiveAIAction {
  BlackboardKey Key;
  void Act(const SquadMember& self) const override;
  void Visit(Fields& fields);
};

// Has no Key: it writes to kSquadLookDirection, so readers must use that same key.
struct PassiveAIAction_SaveSquadLookDirection : PassiveAIAction {
  void Act(const SquadMember& self) const override;
};

// Copies from one key to the other; From keeps its value unless both are the same.
struct PassiveAIAction_TransferVector3Value : PassiveAIAction {
  BlackboardKey From;
  BlackboardKey To;
  void Act(const SquadMember& self) const override;
  void Visit(Fields& fields);
};

struct SetBlackboardBool : PassiveAIAction {
  BlackboardKey Key;
  // By default the action clears the flag.
  bool Value = false;
  void Act(const SquadMember& self) const override;
  void Visit(Fields& fields);
};

struct PassiveAIAction_SetDamagerParams : PassiveAIAction {
  bool SubWeaponsAuto = false;
  void Act(const SquadMember& self) const override;
  void Visit(Fields& fields);
};

// Also raises the rotate request when the unit is already aiming at the ordered target or its
// squad. Nothing here lowers it again; that takes PassiveAIAction_ClearRotateToTargetRequest.
struct PassiveAIAction_SetSquadAttackTarget : PassiveAIAction {
  bool TargetIsPoint = false;
  void Act(const SquadMember& self) const override;
  void Visit(Fields& fields);
};

// Hands over the target without ever asking the unit to turn.
struct PassiveAIAction_SetSquadAttackTargetInCover : PassiveAIAction {
  bool TargetIsPoint = false;
  void Act(const SquadMember& self) const override;
  void Visit(Fields& fields);
};

struct PassiveAIAction_SetUnitState : PassiveAIAction {
  // Resolved for the unit each time that Act runs.
  AIParam<UnitState> State;
  void Act(const SquadMember& self) const override;
  void Visit(Fields& fields);
};

// Chooses between two fixed options; PassiveAIAction_ClearDamagerTarget takes any.
struct PassiveAIAction_ClearAttackTarget : PassiveAIAction {
  bool OnlyWeapons = false;
  void Act(const SquadMember& self) const override;
  void Visit(Fields& fields);
};

struct PassiveAIAction_ClearDamagerTarget : PassiveAIAction {
  DamagerClearTargetOptions Options{};
  void Act(const SquadMember& self) const override;
  void Visit(Fields& fields);
};

// Touches only the order: the members' damagers keep their targets until those are cleared too.
struct PassiveAIAction_ClearCommandTarget : PassiveAIAction {
  void Act(const SquadMember& self) const override;
};

struct PassiveAIAction_ClearRotateToTargetRequest : PassiveAIAction {
  void Act(const SquadMember& self) const override;
};

struct PassiveAIAction_ClearTargetSearchRequest : PassiveAIAction {
  void Act(const SquadMember& self) const override;
};

struct PassiveAIAction_TriggerEvent : PassiveAIAction {
  AIParam<std::string> Key;  // the event's name
  void Act(const SquadMember& self) const override;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
