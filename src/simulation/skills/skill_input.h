// The aim of a skill that a player uses.
#pragma once

#include "simulation/model/engine.h"

namespace game::simulation {

struct SkillInput {
  FPVector3 position;
  FPVector2 direction;
  EntityRef targetRef;
  friend bool operator==(const SkillInput&, const SkillInput&) = default;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
