// Actions of units without an order, which look for targets.
#pragma once

#include "simulation/behaviour/behaviour.h"

namespace game::simulation {

struct PassiveAIAction_IdleDamager : PassiveAIAction {
  FP LastDamageTimeAgroCheck;  // seconds after a hit for which it looks farther
  FP DamageAgroRangeAdd;
  AIParam<FP> TargetSearchRange;
  void Act(const SquadMember& self) const override;
  void Visit(Fields& fields);
};

struct PassiveAIAction_IdleDamagerLostTargetOnce : PassiveAIAction {
  AIParam<FP> LeaderDistance;
  void Act(const SquadMember& self) const override;
  void Visit(Fields& fields);
};

struct PassiveAIAction_IdleConqueror : PassiveAIAction {
  AIParam<FP> Delay;  // seconds
  AIParam<FP> SearchRadius;
  void Act(const SquadMember& self) const override;
  void Visit(Fields& fields);
};

struct PassiveAIAction_ReactToDamageTaken : PassiveAIAction {
  BlackboardKey HealthRatio;
  void Act(const SquadMember& self) const override;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
