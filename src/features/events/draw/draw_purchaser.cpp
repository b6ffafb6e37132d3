/*
 * Carries out one purchase of draw openings, from the checks to the merged rewards. PurchaseDraw
 * first makes sure that the draw is configured and its event still runs, then settles the payment,
 * by an ad through PayWithAd or by currency with an offered refill, and only then asks the server
 * to open. Any step that fails ends the purchase with nullopt, and nearly every refusal leaves a
 * line in the log.
 */
#include "features/events/draw/draw_purchaser.h"

#include <limits>

#include "features/events/draw/draw_model.h"
#include "framework/logging/log_manager.h"
#include "framework/time/time_service.h"
#include "meta/items/item_parser.h"
#include "meta/server/meta_server.h"
#include "protomodel/events/draw.proto.h"
#include "services/ads/ads_manager.h"
#include "ui/popups/await_answer.h"
#include "ui/popups/premise.h"
#include "ui/routes/purchases.h"

namespace game::events {
namespace {

constexpr auto AdConfigId = "free_draw";

const LoggerOf<DrawPurchaser> s_log;

}  // namespace

DrawPurchaser::DrawPurchaser(GetConfig getConfig, GetProfile getProfile, std::shared_ptr<IAdsManager> adsManager,
                             std::shared_ptr<ITimeService> timeService, std::shared_ptr<DrawAdsFeature> drawAdsFeature,
                             std::shared_ptr<ICurrencyRefillService> currencyRefillService)
    : _getConfig(std::move(getConfig)),
      _getProfile(std::move(getProfile)),
      _adsManager(std::move(adsManager)),
      _timeService(std::move(timeService)),
      _drawAdsFeature(std::move(drawAdsFeature)),
      _currencyRefillService(std::move(currencyRefillService)) {}

bool DrawPurchaser::IsAdAvailable() const {
  return _adsManager->IsAdAvailable(AdsType::RewardedVideo) && _drawAdsFeature->IsEnabled();
}

// The id comes by value, since it is used after several waits, when the caller's string may be
// gone.
Task<std::optional<Items>> DrawPurchaser::PurchaseDraw(std::string eventId, int multiplier, bool wantWatchAd) {
  s_log.Information("Start draw purchase. Event id: {0}, multiplier: {1}, free: {2}", eventId, multiplier, wantWatchAd);
  const auto config = _getConfig();
  const auto profile = _getProfile();
  const auto draw = config->eventsCollection.OrEmpty().draws.Get(eventId).Hold();
  if (!draw) {
    s_log.Error("Failed to find draw config by id: {0}", eventId);
    co_return std::nullopt;
  }
  const auto event = InGameEventUtils::TryFindActiveEventById(*profile, eventId);
  if (!event) {
    s_log.Error("Failed to find active draw event with id: {0}", eventId);
    co_return std::nullopt;
  }
  if (!event->IsActive()) {  // It has ended in the player's sight.
    s_log.Warning("The draw event {0} is over", eventId);
    co_return std::nullopt;
  }
  if (wantWatchAd) {
    // The ad has to be watched before the server is asked, so a failed or refused ad opens
    // nothing.
    if (!co_await PayWithAd(eventId, multiplier, config, profile)) co_return std::nullopt;
  } else {
    // Widened before the multiplication: a price of 300,000,000 for 10 openings makes
    // 3,000,000,000, which is more than an int holds.
    const auto cost = std::int64_t{draw->priceAmount} * multiplier;
    if (!profile->IsEnoughCurrency(draw->currencyId, cost)) {
      constexpr std::int64_t kMost = std::numeric_limits<int>::max();
      const Premise isOn(InGameEventUtils::StaysOn(eventId));
      // The refill takes an int, so a greater cost is cut to the largest one. The wait for it also
      // ends when the event does.
      const auto refill = co_await _currencyRefillService->CheckAndRefill(
          draw->currencyId, static_cast<int>(std::min(cost, kMost)), true, isOn.UntilOver());
      // Checked again after the wait: the player may have refilled the purse while the event ran
      // out, and then nothing is bought.
      if (!CanPay(refill) || !isOn.Holds()) co_return std::nullopt;
    }
  }

  const auto openings =
      co_await AwaitAnswer([&] { return MetaServer::BuyDraw(eventId, multiplier, wantWatchAd, event->drawCount); });
  if (!openings.result) {
    s_log.Warning("Failed to bought draw. Event id: {0}; Multiplier: {1}; Free: {2}", eventId, multiplier, wantWatchAd);
    co_return std::nullopt;
  }
  Items all;
  // The server answers with a list for each opening. They are joined before merging, so that an
  // item won in two openings comes back as one.
  for (const auto& items : openings.items) all.insert(all.end(), items.begin(), items.end());
  co_return ItemParser::MergeItems(all, *config);
}

// Makes the checks that need no waiting first, so the player isn't shown an ad that couldn't pay
// for the draw.
Task<bool> DrawPurchaser::PayWithAd(std::string eventId, int multiplier, std::shared_ptr<Config> config,
                                    std::shared_ptr<Profile> profile) {
  if (!IsAdAvailable()) {
    s_log.Error("Ad is unavailable. Event id: {0}", eventId);
    co_return false;
  }
  // An ad pays for a single opening: 1 passes, 2 and more are refused.
  if (multiplier >= 2) {
    s_log.Error("Wrong multiplier to draw with ad. Event id: {0}; Multiplier: {1}", eventId, multiplier);
    co_return false;
  }
  const auto& timer = profile->timers.Get(eventId).OrEmpty();
  // Milliseconds until the next ad. Started at 1,000,000 with a value of 60,000, the timer leaves
  // 30,000 at 1,030,000, which refuses the ad; at 1,060,000 it leaves 0, and the ad may run.
  const auto remaining = timer.started + timer.value - ToEpochMilli(_timeService->GetCurrentUtcTime());
  if (remaining >= 1) {
    s_log.Error("Ads on cooldown. EventId: {0}. RemainingMillis: {1}", eventId, remaining);
    co_return false;
  }
  const auto ad = config->ads.Get(AdConfigId).Hold();
  if (!ad) {
    s_log.Error("Failed to find ad config by id: {0}. Event: {1}", AdConfigId, eventId);
    co_return false;
  }
  const WatchAdParams params{.placementId = ad->mediationAdsPlacement, .adType = ad->adsType};
  const bool isWatched = co_await _adsManager->Show(params);
  if (!isWatched) s_log.Warning("Ads watching failed for event: {0}", eventId);
  co_return isWatched;
}

}  // namespace game::events
