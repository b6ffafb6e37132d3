// A ball around the base of a team, where the other side's bots aim no skills.
#pragma once

#include "simulation/model/engine.h"

namespace game::simulation {

struct ForbiddenZone {
  FP radius;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
