// Shows the player what he has gained: rewards in a popup or out of a lootbox, and whatever is new to him.
#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::reveals {

void RegisterReveals(ContainerBuilder& builder);

}  // namespace game::reveals
