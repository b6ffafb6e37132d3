// The search for targets of weapons. All of this only reads the frame.
#pragma once

#include <optional>
#include <span>

#include "platform/lockstep/transform.h"
#include "simulation/weapons/damager.h"

namespace game::simulation {

// It exists, has a place and isn't dead.
bool IsValidTarget(const Frame& frame, EntityRef target);
// Whether the checker's team sees the target, however far away it is. An empty cover is none.
bool IsInViewRange(const Frame& frame, EntityRef checker, EntityRef target);
// The one that the unit's squad sits in, or none. Whoever hits it hits the squad.
EntityRef FindCoverOf(const Frame& frame, EntityRef unit);
// A unit in a cover is aimed at where the cover stands.
FPVector3 GetTargetPosition(const Frame& frame, EntityRef target);
// Both ways, what blocks the view counts. The check goes from the target, or straight from the start.
bool IsInLineOfSight(const Frame& frame, FPVector3 start, FPVector3 target, bool straightCheck, EntityRef ignored = {});

// How far a turret turns, in degrees.
struct TraverseRange {
  FP right, left;
};
bool IsTargetInAngle(FPVector3 targetLocalPosition, const TraverseRange& range);

struct AttackTargetSearchParams {
  FP Range;  // targets within it come first
  FP RangeMax;
  Transform3D Transform;  // from where
  EntityRef SquadSearch;  // its units come first of all
  bool IgnoreLineOfSight = false;
  bool LineOfSightStraightCheck = false;
  bool CheckTargetDirection = false;
  TraverseRange TargetDirectionRange;

  static AttackTargetSearchParams Default(const Frame& frame, EntityRef requester, const Damager& damager);
};

// The enemy that suits the priorities best. A target out of range is an answer too, where there is none within it.
EntityRef SearchTarget(const Frame& frame, EntityRef self, const AttackTargetSearchParams& params,
                       std::span<const TargetPriorityData::PriorityData> priorities);
EntityRef SearchTarget(const Frame& frame, const DamagerTargetSearchRequest& request);
// The first unit of the squad in range and sight, or just the first one.
EntityRef SearchSquadForTarget(const Frame& frame, EntityRef self, const AttackTargetSearchParams& params);
EntityRef SearchSquadForTarget(const Frame& frame, EntityRef self, EntityRef squad);

// Nullopt if the entity is no target.
std::optional<TargetPriorityData::TargetType> CheckTargetType(const Frame& frame, EntityRef entity);
// For repairers, which tell more types of squads apart.
std::optional<TargetPriorityData::TargetType> CheckRepairTargetType(const Frame& frame, EntityRef entity);

}  // namespace game::simulation
