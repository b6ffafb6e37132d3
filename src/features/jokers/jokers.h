// Jokers become shards or mastery points of a card of the player's choice.
#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::jokers {

void RegisterJokers(ContainerBuilder& builder);

}  // namespace game::jokers
