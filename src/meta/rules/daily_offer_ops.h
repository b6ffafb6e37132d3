// The two sections of the shop that change once a day.
#pragma once

#include <cstdint>
#include <string_view>

#include "meta/rules/messages.h"

namespace game {

struct ShopConstants {
  // Admits the shop's items that are paid for by watching an ad.
  static constexpr std::string_view FeatureVideoAdsItemShop = "feature_videoAds_item_shop";
};

// Single rewards that are priced by the unit, one for each slot. None comes in two draws in a row.
class DailyOfferOps {
 public:
  // In Unix milliseconds.
  static std::int64_t GetLastRefreshTime(const Config& config);
  static std::int64_t GetNextRefreshTime(const Config& config);

  static bool NeedToRefresh(const Profile& profile, const Config& config);
  static void Refresh(Profile& profile, const Config& config);
};

class DailyLootboxOps {
 public:
  static std::int64_t GetLastRefreshTime(const Config& config) { return DailyOfferOps::GetLastRefreshTime(config); }
  static std::int64_t GetNextRefreshTime(const Config& config) { return DailyOfferOps::GetNextRefreshTime(config); }

  static bool NeedToRefresh(const Profile& profile, const Config& config);
  // After a promotion the privileged boxes of the player's new league aren't left to chance.
  static void Refresh(Profile& profile, const Config& config, bool promote);
};

}  // namespace game
