// How units find what needs repair, and go there.
#pragma once

#include "simulation/behaviour/behaviour.h"

namespace game::simulation {

struct PassiveAIAction_IdleRepairer : PassiveAIAction {
  AIParam<FP> LastDamageTimeAutoCheck;  // seconds after which it looks farther
  AIParam<FP> AutoRangeAdd;
  AIParam<FP> TargetSearchRange;
  void Visit(Fields& fields);
};

struct PassiveAIAction_RepairBase : PassiveAIAction {};

struct PassiveAIAction_RepairIdle : PassiveAIAction_RepairBase {
  AIParam<FP> LeaderDistanceMax;
  AIParam<FP> LeaderDistanceDefault;
  void Visit(Fields& fields);
};

struct PassiveAIAction_Repair : PassiveAIAction {};
struct PassiveAIAction_RepairLeader : PassiveAIAction_Repair {};

struct PassiveAIAction_RepairMember : PassiveAIAction_Repair {
  AIParam<FP> LeaderDistanceMax;
  AIParam<FP> LeaderDistanceDefault;
  void Visit(Fields& fields);
};

struct PassiveAIAction_SetSquadRepairTarget : PassiveAIAction {};

struct IsRepairerDecision : PassiveAIDecision {};
struct IsRepairerHasTargetDecision : PassiveAIDecision {};

}  // namespace game::simulation
