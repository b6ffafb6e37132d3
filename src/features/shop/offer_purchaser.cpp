/*
 * Buys one offer and returns the outcome together with the instruction that leads to its reward.
 * An offer that is over is refused at once, and one with a product id is left to the store
 * purchaser. For the rest, up to two prices in the game's currencies are checked one after the
 * other, and then the server makes the purchase behind a waiting screen.
 */
#include "features/shop/offer_purchaser.h"

#include "features/purchases/purchase_outcome.h"
#include "features/purchases/sales.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "protomodel/config/config.h"
#include "protomodel/shop/i_offer_config.h"
#include "protomodel/shop/offer.h"
#include "ui/popups/premise.h"
#include "ui/popups/waiting_screen.h"
#include "ui/routes/mail.h"

namespace game::shop {
namespace {

using protomodel::common::CurrencyId;

const LoggerOf<class OfferPurchaser> s_log;

// A player who has too little of a game's currency is helped out first.
Task<bool> CanPayFor(std::string subOfferId, CancellationToken untilOver) {
  const auto part = MetaServer::Config()->subOffers.Get(subOfferId).OrEmpty();
  const std::pair<CurrencyId, int> prices[] = {{part.firstCurrencyId, part.firstPriceAmountInt},
                                               {part.secondCurrencyId, part.secondPriceAmountInt}};
  // An amount of 0 is skipped, so prices of 100 and 0 are checked once, and an offer with two
  // zeros passes without a question. The first price that can't be paid ends the check, and the
  // second isn't asked about.
  for (const auto& [currency, amount] : prices)
    if (amount > 0 && !CanPay(co_await GlobalServices::Get<ICurrencyRefillService>()->CheckAndRefill(currency, amount,
                                                                                                     true, untilOver)))
      co_return false;
  co_return true;
}

}  // namespace

Task<IIAPPurchaser::PurchaseResponse> PurchaseOffer(std::shared_ptr<const protomodel::shop::Offer> offer,
                                                    Type sourceWindow) {
  const std::string offerId = offer->id;
  if (!purchases::IsStillOffered(*offer)) {
    s_log.Warning("Offer {0} isn't sold any more", offerId);
    TellOfFailure(Verdict::Answered, SomethingWentWrongSeverity::ProcessPurchaseResultFailed);
    co_return {};
  }
  // An offer whose configuration names no part is bought under its own id.
  const auto subOfferId = MetaServer::Config()->GetOfferConfig(offerId)->SubOfferId().value_or(offerId);
  if (!offer->productId.empty())
    co_return co_await GlobalServices::Get<IIAPPurchaser>()->Purchase({subOfferId, offerId}, offer->productId, {});

  // The premise owns a share of the offer, so it can go on testing it during the waits.
  const Premise isOffered([offer] { return purchases::IsStillOffered(*offer); });
  // A player who declines and an offer that ends meanwhile both count as cancelled, with no
  // instruction to follow.
  if (!co_await CanPayFor(subOfferId, isOffered.UntilOver()) || !isOffered.Holds())
    co_return {PurchaseResult::Canceled, nullptr};
  const auto waiting = co_await UIWaitingScreen::ShowWithDisposableHide();
  const auto purchased = co_await MetaServer::PurchaseOffer(offerId, subOfferId, "");
  purchases::TellOfPurchase(purchased);
  // The instruction is made whatever the result is, so the caller has to look at the result before
  // following it.
  co_return {purchased.result,
             GoTo<IMailRewardOnNewMailInOtherMenuState>(GlobalServices::Get<Resolver>(), {sourceWindow})};
}

}  // namespace game::shop
