/*
 * Names the settings of entity filters to a Fields visitor.
 */
#include "simulation/combat/entity_filter.h"

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"

namespace game::simulation {

void EntityFilterData::Visit(Fields& fields) {
  fields("filterType", filterType);
  // The member can't share its key's name, as "not" is an operator in C++.
  fields("not", isNot);
  fields("value", value);
  fields("comparison", comparison);
}

void EntityFiltersArray::Visit(Fields& fields) { fields("filters", filters); }

}  // namespace game::simulation
