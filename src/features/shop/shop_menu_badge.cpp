#include "features/shop/shop_menu_badge.h"

#include <algorithm>

#include "features/shop/shop_groups.h"
#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/locators/global_services.h"
#include "meta/server/meta_server.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/player/profile.h"
#include "protomodel/shop/shop.proto.h"

namespace game::shop {

void ShopMainScreenButtonNotificator::OnFrame() {
  _sinceUpdate += GameTime::Delta();
  if (_sinceUpdate >= 1) Update();
}

void ShopMainScreenButtonNotificator::Update() {
  _sinceUpdate = 0;
  const auto profile = MetaServer::ProfileThatAvailableAfterInitialize();
  if (!profile) return;
  const bool hasAds = AreAdLootboxesSold() &&
                      GlobalServices::Get<IFeatureFlags>()->IsActive(FeatureNames::shopReinforcementSectionEnabled);
  const auto isFreeOffer = [](const auto& item) { return item->enabled && item->priceAmount == 0; };
  const auto isReadyAd = [&](const auto& item) {
    return !item->adsPlacementId.empty() && profile->GetTimeLeftMilli(item->adsPlacementId) == 0;
  };
  auto count = std::ranges::count_if(profile->dailyOffers.OrEmpty().items, isFreeOffer);
  if (hasAds) count += std::ranges::count_if(profile->dailyLootboxes.OrEmpty().items, isReadyAd);
  _notification->SetValue(static_cast<int>(count));
}

}  // namespace game::shop
