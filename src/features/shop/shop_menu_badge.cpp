/*
 * Shows how many daily offers and lootboxes are free, counting again whenever the timer expires
 * and leaving the number alone without a profile.
 */
#include "features/shop/shop_menu_badge.h"

#include "features/shop/shop_groups.h"
#include "meta/server/meta_server.h"

namespace game::shop {

void ShopMainScreenButtonNotificator::OnFrame() {
  if (_update.Expired()) Update();
}

void ShopMainScreenButtonNotificator::Update() {
  if (MetaServer::ProfileThatAvailableAfterInitialize())
    _notification->SetValue(CountFreeDailyOffers() + CountFreeLootboxes());
}

}  // namespace game::shop
