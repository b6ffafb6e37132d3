// A ball around a place of the map that only its team may enter.
#pragma once

#include "simulation/model/engine.h"

namespace game::simulation {

struct ForbiddenZone {
  FP radius;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
