// Configuration of formations, in which groups of squads arrange themselves.
#pragma once

#include "simulation/model/engine.h"

namespace game::simulation {

enum class FormationType : std::int32_t { VerticalLine, HorizontalLine, Quad, Triangle, Spiral };

struct FormationInfo {
  FormationType type = FormationType::VerticalLine;
  FP maxDistanceBetweenSquads;  // the usual one
  FP minDistanceBetweenSquads;
  void Visit(Fields& fields);
};

struct FormationData : Asset {
  std::int32_t groupSize = 0;  // squads within this distance form a group
  std::vector<FormationInfo> formations;
  void Visit(Fields& fields);
};

// The last formation, for debugging.
struct FormationTestData {
  FPVector2 directionFrom;
  FPVector2 formationMiddle;
  FPVector2 position;
  ListRef<FPVector2> Positions;
  ListRef<EntityRef> Squads;
  void Prepare(Frame& frame);
  void Visit(Fields& fields);
};

}  // namespace game::simulation
