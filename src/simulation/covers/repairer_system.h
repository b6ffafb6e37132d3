// Units that repair others, and their search for targets.
#pragma once

#include <span>

#include "platform/lockstep/system.h"
#include "simulation/covers/repairer.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/weapons/damager.h"

namespace game::simulation {

// Repairs what is in reach, after some time without a fight.
class RepairerSystem : public System, public IBattleStateSystem {
 public:
  void Update(Frame& frame) override;
};

struct RepairTargetSearchParams {
  FP Range;  // targets within it come first
  FP RangeMax;
  FPVector3 Position;
  EntityRef SquadSearch;  // whose units come before all others
  bool IgnoreLineOfSight = false;

  static RepairTargetSearchParams Default(const Frame& frame, FPVector3 position, EntityRef entity,
                                          const Repairer& repairer);
};

// Something that stands and is damaged.
bool IsValidRepairTarget(const Frame& frame, EntityRef target);

// A damaged vehicle of the own team, or none. What the priorities don't name comes last.
EntityRef SearchRepairTarget(const Frame& frame, EntityRef self, const RepairTargetSearchParams& parameters,
                             std::span<const TargetPriorityData::PriorityData> repairPriority);
// The first unit in reach of the squad that is to be searched.
EntityRef SearchSquadForRepairTarget(const Frame& frame, const RepairTargetSearchParams& parameters);

}  // namespace game::simulation
