// What ties entities to things outside the simulation.
#pragma once

#include "platform/lockstep/asset.h"

namespace game {
class Fields;
}

namespace game::lockstep {

// The entity is shown by a view made from this asset.
struct View {
  AssetRef<Asset> asset;
  void Visit(Fields& fields);
};

// The entity was placed on the map, under this number.
struct MapEntityLink {
  std::int32_t number = 0;
  void Visit(Fields& fields);
};

}  // namespace game::lockstep
