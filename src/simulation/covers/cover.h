// Houses, trenches and carriers that squads can enter.
#pragma once

#include "simulation/model/engine.h"

namespace game::simulation {

struct CoverData;

// A place for one unit, in the cover's space.
struct CoverSlot {
  FPVector3 position;
  FP angle;           // where it faces, in degrees
  EntityRef unitRef;  // who stands there
  void Visit(Fields& fields);
};

struct Cover {
  AssetRef<CoverData> coverData;
  ListRef<FPVector3> entryPoints;  // its doors, in the cover's space; the first one is the default
  ListRef<CoverSlot> slots;
  ListRef<EntityRef> squad;  // those inside, in the order in which they came
  std::int32_t squadCapacity = 0;
  Bool32 disableUnitsAttack;
  Bool32 hideUnits;
  Bool32 isIgnoredByAI;
  void Visit(Fields& fields);
};

// A squad that can enter covers.
struct Coverable {
  EntityRef cover;
  Bool32 isInCover;
  void Visit(Fields& fields);
};

// A squad that is a cover itself.
struct CoverSquad {};

}  // namespace game::simulation
