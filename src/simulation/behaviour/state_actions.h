// How units remember, forget and pass on what their other actions work with.
#pragma once

#include "simulation/behaviour/behaviour.h"
#include "simulation/combat/damager.h"
#include "simulation/squads/unit.h"

namespace game::simulation {

struct PassiveAIAction_SaveAttackTargetPosition : PassiveAIAction {
  BlackboardKey SaveTargetPosition;
  void Visit(Fields& fields);
};

struct PassiveAIAction_SaveMovableTargetAsDestination : PassiveAIAction {
  BlackboardKey Key;
  void Visit(Fields& fields);
};

struct PassiveAIAction_SaveSquadMoveDestination : PassiveAIAction {
  BlackboardKey Key;
  void Visit(Fields& fields);
};

struct PassiveAIAction_SaveSquadLookDirection : PassiveAIAction {};

struct PassiveAIAction_TransferVector3Value : PassiveAIAction {
  BlackboardKey From;
  BlackboardKey To;
  void Visit(Fields& fields);
};

struct SetBlackboardBool : PassiveAIAction {
  BlackboardKey Key;
  bool Value = false;
  void Visit(Fields& fields);
};

struct PassiveAIAction_SetDamagerParams : PassiveAIAction {
  bool SubWeaponsAuto = false;
  void Visit(Fields& fields);
};

struct PassiveAIAction_SetSquadAttackTarget : PassiveAIAction {
  bool TargetIsPoint = false;
  void Visit(Fields& fields);
};

struct PassiveAIAction_SetSquadAttackTargetInCover : PassiveAIAction {
  bool TargetIsPoint = false;
  void Visit(Fields& fields);
};

struct PassiveAIAction_SetUnitState : PassiveAIAction {
  AIParam<UnitState> State;
  void Visit(Fields& fields);
};

struct PassiveAIAction_ClearAttackTarget : PassiveAIAction {
  bool OnlyWeapons = false;
  void Visit(Fields& fields);
};

struct PassiveAIAction_ClearDamagerTarget : PassiveAIAction {
  DamagerClearTargetOptions Options{};
  void Visit(Fields& fields);
};

struct PassiveAIAction_ClearCommandTarget : PassiveAIAction {};
struct PassiveAIAction_ClearRotateToTargetRequest : PassiveAIAction {};
struct PassiveAIAction_ClearTargetSearchRequest : PassiveAIAction {};

struct PassiveAIAction_TriggerEvent : PassiveAIAction {
  AIParam<std::string> Key;  // the event's name
  void Visit(Fields& fields);
};

}  // namespace game::simulation
