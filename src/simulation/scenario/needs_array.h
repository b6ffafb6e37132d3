#pragma once

#include <vector>

#include "platform/core/fields.h"
#include "simulation/scenario/need.h"

namespace game::simulation {

// A group of needs that holds when all of them hold. A list of such groups holds when any one of them does.
struct NeedsArray {
  std::vector<Need> needsAnd;
  void Visit(Fields& fields) { fields("needsAnd", needsAnd); }
};

}  // namespace game::simulation
