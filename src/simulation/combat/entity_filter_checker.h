// Tests entities against the filters of configuration.
#pragma once

#include <span>

#include "simulation/combat/entity_filter.h"

namespace game::simulation {

bool CheckFilter(const Frame& frame, EntityRef entity, const EntityFilterData& filter);

// Whether all filters of at least one group let the entity pass.
bool CheckFilters(const Frame& frame, EntityRef entity, std::span<const EntityFiltersArray> filtersOr);

}  // namespace game::simulation
