// All that a battle is made of, for the engine.
#pragma once

#include <memory>

#include "platform/lockstep/component_types.h"
#include "platform/lockstep/event_types.h"
#include "platform/lockstep/prototype.h"
#include "simulation/model/engine.h"

namespace game::simulation {

ComponentTypes MakeComponentTypes();
EventTypes MakeEventTypes();

// The types of assets that data can name. The entity prototypes among them lie in the store.
void AddAssetTypes(AssetDatabase& assets, const std::shared_ptr<PrototypeStore>& prototypes);

// Data calls the types as the code does.
template <class... T>
void AddAssetTypes(AssetDatabase& assets) {
  (assets.AddType<T>(Type::Of<T>().Name()), ...);
}

}  // namespace game::simulation
