/*
 * Declares the calls that register the shop, its offers and the subscription in a container.
 */
#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::shop {

void RegisterShopState(ContainerBuilder& builder);
void RegisterOffers(ContainerBuilder& builder);
void RegisterSubscription(ContainerBuilder& builder);

}  // namespace game::shop
