#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::collection {

// The card slots with their events and views, the card list, the rules that sort cards, and the unit's signs.
void RegisterCards(ContainerBuilder& builder);

}  // namespace game::collection
