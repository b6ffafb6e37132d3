#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::collection {

// The player's cards and all screens on which he builds his decks.
void RegisterCollection(ContainerBuilder& builder);

}  // namespace game::collection
