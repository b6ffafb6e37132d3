// Components that link an entity to its view and to its object on the map.
#pragma once

#include <cstdint>
#include <string>

#include "platform/lockstep/asset.h"

namespace game {
class Fields;
}

namespace game::lockstep {

// The asset of an entity's view. A battle only passes it on; see platform/lockstep_view.
struct EntityViewAsset : Asset {
  std::string address;  // of a template with an EntityView
  void Visit(Fields& fields);
};

// The entity is shown by a view made from this asset.
struct View {
  AssetRef<EntityViewAsset> asset;
  void Visit(Fields& fields);
};

// The entity was placed on the map, under this number.
struct MapEntityLink {
  std::int32_t number = 0;
  void Visit(Fields& fields);
};

}  // namespace game::lockstep
