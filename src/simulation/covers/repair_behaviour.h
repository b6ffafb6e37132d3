// Actions by which units find what needs repair, and go there.
#pragma once

#include "simulation/behaviour/behaviour.h"

namespace game::simulation {

struct PassiveAIAction_IdleRepairer : PassiveAIAction {
  AIParam<FP> LastDamageTimeAutoCheck;  // seconds after which it looks farther
  AIParam<FP> AutoRangeAdd;
  AIParam<FP> TargetSearchRange;
  void Act(const SquadMember& self) const override;
  void Visit(Fields& fields);
};

// Goes to what it has found, and repairs it.
struct PassiveAIAction_RepairIdle : PassiveAIAction {
  AIParam<FP> LeaderDistanceMax;
  AIParam<FP> LeaderDistanceDefault;
  void Act(const SquadMember& self) const override;
  void Visit(Fields& fields);
};

// Repairs what it was ordered to.
struct PassiveAIAction_Repair : PassiveAIAction {
  void Act(const SquadMember& self) const override;

 protected:
  virtual void MoveToTarget(const SquadMember& self, FP repairRange, FPVector3 targetPosition) const = 0;
};

struct PassiveAIAction_RepairLeader : PassiveAIAction_Repair {
 protected:
  void MoveToTarget(const SquadMember& self, FP repairRange, FPVector3 targetPosition) const override;
};

struct PassiveAIAction_RepairMember : PassiveAIAction_Repair {
  AIParam<FP> LeaderDistanceMax;
  AIParam<FP> LeaderDistanceDefault;
  void Visit(Fields& fields);

 protected:
  void MoveToTarget(const SquadMember& self, FP repairRange, FPVector3 targetPosition) const override;
};

struct PassiveAIAction_SetSquadRepairTarget : PassiveAIAction {
  void Act(const SquadMember& self) const override;
};

struct IsRepairerDecision : PassiveAIDecision {
  bool Holds(const SquadMember& self) const override;
};

struct IsRepairerHasTargetDecision : PassiveAIDecision {
  bool Holds(const SquadMember& self) const override;
};

}  // namespace game::simulation
