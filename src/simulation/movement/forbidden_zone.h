// A ball around the base of a team, where the other side aims no skills and lands no squads.
#pragma once

#include "simulation/model/engine.h"

namespace game::simulation {

struct ForbiddenZone {
  FP radius;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
