/*
 * Runs the button that pays for an offer with ads, one watched ad for each click that goes
 * through. Initialize hands it the offer and the id of the part that holds the ad price, and
 * Refresh then sets its look from the configuration, the profile and the ads at hand. A click
 * starts WatchAds, which checks that the offer still stands, plays the ad and waits for progress
 * in the profile. Only then is the count drawn anew and, if it is due, the mail opened.
 */
#include "features/shop/offer_watch_ads_button.h"

#include "features/purchases/purchase_outcome.h"
#include "features/purchases/sales.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "protomodel/accumulatedad/ad.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "protomodel/shop/offer.h"
#include "services/ads/ads_manager.h"
#include "ui/popups/watch_ad.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/routes/mail.h"
#include "ui/screens/service_hooks.h"
#include "ui/windows/ui_service.h"

namespace game::shop {
namespace {

const LoggerOf<OfferWatchAdsButton> s_log;

// Reads the current profile, not the offer passed in; an offer without an entry there counts as 0
// ads.
int WatchedFor(const protomodel::shop::Offer& offer) {
  const auto active = MetaServer::Profile()->GetOffer(offer.id);
  return active ? active->watchedAds : 0;
}

// Changes with every ad that the backend has counted: the last one brings the offer's goods.
std::pair<int, int> ProgressOf(const protomodel::shop::Offer& offer) {
  // Both numbers are needed: if the entry is gone after a single ad, the count reads 0 before and
  // after, and only the purchases tell, as (0, 0) becomes (1, 0).
  return {MetaServer::Profile()->purchasedOfferAmountById.Get(offer.id), WatchedFor(offer)};
}

}  // namespace

void OfferWatchAdsButton::OnWake() {
  _button->ClickedAsync.Subscribe(this, &OfferWatchAdsButton::WatchAds);
  UIService::Subscribe<AdAvailabilityUpdatedEvent>(this, [this](const auto&) { Refresh(); });
}

void OfferWatchAdsButton::Initialize(std::shared_ptr<const protomodel::shop::Offer> offer, std::string subOfferId) {
  _offer = std::move(offer);
  _subOfferId = std::move(subOfferId);
  Refresh();
}

void OfferWatchAdsButton::Refresh() {
  // News of ads can come before Initialize has set an offer.
  if (!_offer) return;
  const auto config = MetaServer::Config();
  const auto price = config->subOffers.Get(_subOfferId).OrEmpty().adConfig.OrEmpty();
  const auto& ad = config->ads.Get(price.adId);
  const bool isAvailable = ad && GlobalServices::Get<IAdsManager>()->IsAdAvailable(ad->adsType);
  _adsAvailableState->SetActive(isAvailable);
  _adsNotAvailableState->SetActive(!isAvailable);
  // A price of one ad leaves nothing to count.
  _counter->GetGameObject()->SetActive(isAvailable && price.adAmount >= 2);
  _counter->SetText(TranslateWith("Shop/WATCH_ADS", WatchedFor(*_offer), price.adAmount));
}

Task<> OfferWatchAdsButton::WatchAds() {
  const auto turn = _watch.TryEnter();
  if (!turn) co_return;
  // Kept apart from the field, because Initialize may set another offer during the wait; the ids
  // are compared before the refresh below.
  const auto offer = _offer;
  if (!purchases::IsStillOffered(*offer)) {
    TellOfFailure(Verdict::Answered, SomethingWentWrongSeverity::ProcessPurchaseResultFailed);
    co_return OfferRefused.Raise();
  }
  const auto part = MetaServer::Config()->subOffers.Get(_subOfferId).OrEmpty();
  const auto ad = MetaServer::Config()->ads.Get(part.adConfig.OrEmpty().adId).Hold();
  if (!ad) co_return s_log.Error("Offer {0} asks for an unknown ad", offer->id);
  // Must be taken before the ad starts, or an ad counted early would go unnoticed.
  const auto before = ProgressOf(*offer);
  const bool isWatched =
      co_await WatchAd({ad->mediationAdsPlacement, ad->adsType, Format("{0}|{1}", offer->id, _subOfferId)}, {},
                       [=] { return ProgressOf(*offer) != before; });
  if (!isWatched) co_return;
  if (_offer && _offer->id == offer->id) Refresh();
  const auto resolver = GlobalServices::Get<Resolver>();
  if (resolver->Resolve<IMailRewardOnNewMailInOtherMenuState>()->ShouldControllerRun())
    GlobalServices::Get<ILegacyStateSwitcher>()->GoToReveal(
        GoTo<IMailRewardOnNewMailInOtherMenuState>(resolver, {Type::Of<IMailRewardOnNewMailInOtherMenuState>()}));
}

void OfferWatchAdsButton::Visit(Fields& fields) {
  fields("_adsNotAvailableState", _adsNotAvailableState);
  fields("_adsAvailableState", _adsAvailableState);
  fields("_counter", _counter);
  fields("_button", _button, ".");
}

}  // namespace game::shop
