// Pays for the openings of a draw: with its currency, or with an ad for a single one.
#pragma once

#include <optional>
#include <string>

#include "features/events/window/active_events.h"
#include "meta/items/item.h"

namespace game {
class IAdsManager;
class ICurrencyRefillService;
class ITimeService;
}  // namespace game

namespace game::events {

class DrawAdsFeature;

class DrawPurchaser final : public Object {
 public:
  DrawPurchaser(GetConfig getConfig, GetProfile getProfile, std::shared_ptr<IAdsManager> adsManager,
                std::shared_ptr<ITimeService> timeService, std::shared_ptr<DrawAdsFeature> drawAdsFeature,
                std::shared_ptr<ICurrencyRefillService> currencyRefillService);

  // What the openings have given, one item for each id. Nullopt when nothing was opened. A player who has too little
  // currency is offered more of it.
  Task<std::optional<Items>> PurchaseDraw(std::string eventId, int multiplier, bool wantWatchAd);

 private:
  bool IsAdAvailable() const;
  Task<bool> PayWithAd(std::string eventId, int multiplier, std::shared_ptr<Config> config,
                       std::shared_ptr<Profile> profile);

  const GetConfig _getConfig;
  const GetProfile _getProfile;
  const std::shared_ptr<IAdsManager> _adsManager;
  const std::shared_ptr<ITimeService> _timeService;
  const std::shared_ptr<DrawAdsFeature> _drawAdsFeature;
  const std::shared_ptr<ICurrencyRefillService> _currencyRefillService;
};

}  // namespace game::events
