#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::shop {

// The shop, the player's offers and the subscription. What purchases need stands in features/purchases.
void RegisterShop(ContainerBuilder& builder);

}  // namespace game::shop
