/*
 * Decides whether an entity passes configured conditions on its health or retreat. Groups are
 * joined by "or", the filters within a group by "and".
 */
#include "simulation/combat/entity_filter_checker.h"

#include <algorithm>

#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/lockstep/frame.h"
#include "simulation/combat/damageable.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/unit.h"

namespace game::simulation {
namespace {

// Takes squads as a whole and others by their own health, in percent: 45 of 60 gives 75, which is
// compared with the value. Entities without health fail. isNot has no effect here.
bool CheckHealth(const Frame& frame, EntityRef entity, const EntityFilterData& filter) {
  FP ratio;
  if (const auto* const squad = frame.Get<Squad>(entity))
    ratio = squad->health / squad->maxHealth;
  else if (const auto* const damageable = frame.Get<Damageable>(entity))
    ratio = HealthRatio(*damageable);
  else
    return false;
  if (!IsDefined(filter.comparison)) throw ArgumentOutOfRangeException("comparison");
  return Compare((ratio * 100).ToInt(), filter.comparison, filter.value);
}

bool CheckRetreating(const Frame& frame, EntityRef entity, const EntityFilterData& filter) {
  const auto* const unit = frame.Get<Unit>(entity);
  // Accepts a unit or the squad itself. Without a squad the result is false, even with isNot.
  const auto* const squad = frame.Get<Squad>(unit ? unit->squad : entity);
  return squad && (squad->activeCommand == UnitCommand::Retreat) != filter.isNot;
}

}  // namespace

bool CheckFilter(const Frame& frame, EntityRef entity, const EntityFilterData& filter) {
  switch (filter.filterType) {
    case EntityFilterType::Health: return CheckHealth(frame, entity, filter);
    case EntityFilterType::Retreating: return CheckRetreating(frame, entity, filter);
  }
  frame.Log(Severity::Error, Format("[EntityFilterChecker::Check] There is no such type: {0}", filter.filterType));
  return false;
}

// No groups at all let nothing pass, but an empty group lets everything pass. A filter whose asset
// isn't found fails its group.
bool CheckFilters(const Frame& frame, EntityRef entity, std::span<const EntityFiltersArray> filtersOr) {
  return std::ranges::any_of(filtersOr, [&](const EntityFiltersArray& group) {
    return std::ranges::all_of(group.filters, [&](AssetRef<EntityFilterData> filter) {
      const auto* const data = frame.Find(filter);
      return data && CheckFilter(frame, entity, *data);
    });
  });
}

}  // namespace game::simulation
