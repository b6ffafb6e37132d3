#include "features/shop/shop_menu_badge.h"

#include "features/shop/shop_groups.h"
#include "meta/server/meta_server.h"
#include "platform/tasks/frame_loop.h"

namespace game::shop {

void ShopMainScreenButtonNotificator::OnFrame() {
  _sinceUpdate += GameTime::Delta();
  if (_sinceUpdate >= 1) Update();
}

void ShopMainScreenButtonNotificator::Update() {
  _sinceUpdate = 0;
  if (MetaServer::ProfileThatAvailableAfterInitialize())
    _notification->SetValue(CountFreeDailyOffers() + CountFreeLootboxes());
}

}  // namespace game::shop
