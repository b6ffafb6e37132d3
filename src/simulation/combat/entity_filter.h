// Conditions on single entities, as configuration.
#pragma once

#include "simulation/model/comparison.h"
#include "simulation/model/engine.h"

namespace game::simulation {

enum class EntityFilterType : std::int32_t { Health, Retreating };

struct EntityFilterData : Asset {
  EntityFilterType filterType = EntityFilterType::Health;
  bool isNot = false;      // "not" in data; of Retreating
  std::int32_t value = 0;  // percent
  Comparison comparison = Comparison::Equal;
  void Visit(Fields& fields);
};

// All of them hold.
struct EntityFiltersArray {
  std::vector<AssetRef<EntityFilterData>> filters;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
