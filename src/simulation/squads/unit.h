// A soldier or vehicle of a squad.
#pragma once

#include "simulation/model/values.h"

namespace game::simulation {

struct UnitData;

enum class UnitState : std::int32_t { None, Retreat, Attack };

struct Unit {
  AssetRef<UnitData> assetConf;
  AssetRef<EntityPrototype> type;  // what it was made from
  EntityRef squad;                 // empty just before the unit is destroyed
  std::int32_t squadIndex = 0;     // its place among the others; it keeps it when some of them fall
  UnitState state = UnitState::None;
  Bool32 isAlive;
  std::int32_t reserved = 0;
  void Visit(Fields& fields);
};

// The card that a unit, squad or building comes from.
struct MetaInfo {
  IdHashcode idHashcode;
  void Visit(Fields& fields);
};

// The card whose upgrades it has, where that is another one.
struct MetaModifiersIdHash {
  IdHashcode idHashcode;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
