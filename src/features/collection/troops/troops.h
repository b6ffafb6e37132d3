#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::collection {

// The screen on which the player looks at his cards and builds his decks.
void RegisterTroops(ContainerBuilder& builder);

}  // namespace game::collection
