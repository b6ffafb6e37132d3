// The popup of a lootbox, from which one or several are bought, and the window with what it may hold.
#pragma once

#include "features/shop/buy_shop_item.h"

namespace game {
class ContainerBuilder;
}

namespace game::shop {

Task<> OpenLootbox(ShopItem lootbox, OnShowRewards onShowRewards);  // ends when it is closed

void RegisterLootboxWindows(ContainerBuilder& builder);

}  // namespace game::shop
