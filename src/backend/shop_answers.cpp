#include <algorithm>
#include <cmath>
#include <limits>

#include "backend/answers.h"
#include "backend/pass_sales.h"
#include "backend/rewards.h"
#include "backend/store_purchases.h"
#include "meta/items/amounts.h"
#include "meta/items/item_parser.h"
#include "meta/rules/daily_offer_ops.h"
#include "meta/rules/exchange_currency_ops.h"
#include "meta/rules/lists.h"
#include "meta/rules/server_need_sender.h"
#include "net/calls/shop_calls.h"
#include "platform/core/guid.h"
#include "protomodel/accumulatedad/ad.proto.h"
#include "protomodel/clock.h"
#include "protomodel/leagues/league.proto.h"
#include "protomodel/quest/quest.proto.h"
#include "protomodel/shop/i_offer_config.h"
#include "protomodel/shop/offer.h"
#include "protomodel/shop/offer_config.h"
#include "protomodel/shop/shop.proto.h"

namespace game {
namespace {

using namespace protomodel::rpc;
using protomodel::common::CurrencyId;
using protomodel::quest::NeedType;
using protomodel::shop::Offer;

constexpr int kMostAtOnce = 100;

void StartAdTimer(std::string_view adId, const Config& config, Profile& profile) {
  auto& timer = profile.timers[adId].Set();
  timer.started = Now();
  timer.value = std::int64_t{config.ads.Get(adId).OrEmpty().cooldown} * 1000;
}

// A pack may bring something more when it is bought for the first time.
std::string RewardOf(const protomodel::shop::Item& item, Profile& profile) {
  if (item.packId.empty()) return item.reward;
  const bool isFirst = ++profile.gameInfo.Set().packPurchases[item.packId] == 1;
  return isFirst && !item.bonusReward.empty() ? item.reward + "," + item.bonusReward : std::string(item.reward);
}

// A daily offer is sold once, and a lootbox for an ad once in a while.
PurchaseResponse::Result Purchase(const PurchaseRequest& request, const std::optional<StorePayment>& payment,
                                  const Config& config, Profile& profile, PurchaseResponse& response) {
  using Result = PurchaseResponse::Result;
  const auto dailyOffer = profile.GetDailyOfferItem(request.itemId);
  const auto item = dailyOffer ? dailyOffer : config.GetShopItem(request.itemId);
  if (!item) return Result::WrongItemId;
  if (!item->enabled) return Result::NotAvailable;
  const bool isStoreItem = !item->productId.empty();
  const int amount = std::max(request.amount, 1);
  if (amount > (dailyOffer || isStoreItem || !item->adsPlacementId.empty() ? 1 : kMostAtOnce))
    return Result::AmountNotSupported;
  if (ItemParser::Parse(item->reward, config).empty()) return Result::NotAvailable;  // It is gone since yesterday.
  if (isStoreItem) {
    if (!IsFor(item->productId, payment)) return payment ? Result::NotAvailable : Result::FailedToValidate;
  } else if (payment) {
    return Result::NotAvailable;  // Since he paid, a release has given it a price in the game's currency.
  } else {
    // A crate costs what the player's shop says, which is renewed once a day.
    const auto* const crate = FindById(request.itemId, profile.dailyLootboxes.OrEmpty().items);
    const auto& price = crate ? *crate : *item;
    if (!Pay(price.priceCurrency, std::int64_t{price.priceAmount} * amount, config, profile))
      return Result::NotEnoughResources;
  }
  if (!item->adsPlacementId.empty()) {
    if (profile.GetTimeLeftMilli(item->adsPlacementId) > 0) return Result::NotAvailable;
    StartAdTimer(item->adsPlacementId, config, profile);
  }
  for (int i = 0; i < amount; ++i)
    std::ranges::move(Grant(RewardOf(*item, profile), config, profile), std::back_inserter(response.addedItems));
  if (isStoreItem) BookPayment(*payment, request.itemId, response.addedItems, config, profile);
  if (dailyOffer) {
    dailyOffer->enabled = false;
    ServerNeedSender::SendNeedEvent(NeedType::DailyOfferBought, {}, profile, config);
  }
  return Result::Success;
}

bool IsSoldOut(std::string_view offerId, const Config& config, const Profile& profile) {
  const auto offer = config.TryGetOfferConfig(offerId);
  return offer && !offer->Repeatable() && profile.purchasedOfferAmountById.Get(offerId) >= offer->Quantity();
}

// Offers for ads are never bought: the last ad brings them.
bool PayForOffer(const protomodel::shop::SubOfferConfig& part, const Config& config, Profile& profile) {
  if (part.adConfig.OrEmpty().adAmount > 0) return false;
  return Pay(part.firstCurrencyId, part.firstPriceAmountInt, config, profile) &&
         Pay(part.secondCurrencyId, part.secondPriceAmountInt, config, profile);
}

// What some offers cost goes by what the player has spent, also since he began to pay.
void MakeAsPaid(const StorePayment& payment, const Config& config, const Profile& profile, Offer& offer) {
  const auto& dynamic = config.dynamicOffers.Get(offer.id);
  if (!dynamic || offer.productId == payment.productId) return;
  const auto bracket =
      std::ranges::find_if(dynamic->ltvBrackets, [&](const auto& one) { return one->productId == payment.productId; });
  if (bracket == dynamic->ltvBrackets.end()) return;
  auto payer = profile;
  payer.gameInfo.Set().priceOfPurchases = std::max<double>((*bracket)->min, 0);
  offer = dynamic->GenerateOffer(payer, config, Now(), "").value_or(offer);
}

PurchaseOfferResponse::Result PurchaseOffer(const PurchaseOfferRequest& request,
                                            const std::optional<StorePayment>& payment, const Config& config,
                                            Profile& profile, PurchaseOfferResponse& response) {
  using Result = PurchaseOfferResponse::Result;
  const auto offerConfig = config.GetOfferConfig(request.offerId);
  if (!offerConfig || request.subOfferId.size() > kLongestName) return Result::WrongOfferId;  // mail names the part
  // An offer's time may run out while the player pays for it: he gets it all the same.
  const auto active = profile.GetOffer(request.offerId);
  auto offer = active ? *active : offerConfig->GenerateOffer(profile, config, Now(), "").value_or(Offer());
  // Each of its parts has a price and goods of its own.
  auto part = config.offers.Get(request.offerId).OrEmpty();
  if (IsListed(request.subOfferId, part.composition) && request.subOfferId != part.composition.front()) {
    part.composition = {request.subOfferId};
    offer = part.GenerateOffer(profile, config, Now(), "").value_or(Offer());
  }
  if (payment) MakeAsPaid(*payment, config, profile, offer);
  // The store gives back what has been paid for a last piece or a pass that the player has got meanwhile.
  if ((!payment && !active) || IsSoldOut(request.offerId, config, profile)) return Result::NotAvailable;
  // Its goods may have gone since it came.
  if (!offer.reward.empty() && ItemParser::Parse(offer.reward, config).empty()) return Result::NotAvailable;
  if (HoldsPass(offer.reward, config) && !CanHavePass(config, profile)) return Result::NotAvailable;
  if (!offer.productId.empty()) {
    if (!IsFor(offer.productId, payment)) return payment ? Result::NotAvailable : Result::FailedToValidate;
  } else if (payment || part.composition.empty()) {
    return Result::NotAvailable;
  } else if (!PayForOffer(config.subOffers.Get(part.composition.front()).OrEmpty(), config, profile)) {
    return Result::NotEnoughResources;  // The part that is given has a price, whichever one the request names.
  }

  response.addedItems =
      GiveOffer(offer, request.subOfferId, payment.value_or(StorePayment{NewGuid(), ""}), config, profile);
  return Result::Success;
}

ExchangeCurrencyResponse::Result Exchange(const ExchangeCurrencyRequest& request, const Config& config,
                                          Profile& profile, ExchangeCurrencyResponse& response) {
  using Result = ExchangeCurrencyResponse::Result;
  const auto coins = request.currencyToNeededAmount;
  const auto rate =
      ExchangeCurrencyOps::TryGetExchangeCoefficient(profile, config, request.currencyFrom, request.currencyTo);
  if (!rate || *rate < 0 || coins <= 0 || coins > std::numeric_limits<int>::max()) return Result::Failed;
  const auto tokens = static_cast<std::int64_t>(std::ceil(static_cast<double>(coins) / *rate));
  if (!Pay(CurrencyId::Tokens, tokens, config, profile)) return Result::NotEnoughCurrency;
  AddWrapping(profile.currencies[CurrencyId::Coins], coins);
  response.receivedAmount = static_cast<int>(coins);
  return Result::Success;
}

// Clocks differ a little, and the client may not have heard of the offer's start yet. It is another one only if it
// begins when this one is over.
bool IsStillOn(const protomodel::shop::Offer& known, std::int64_t start) {
  return known.lifetime < 0 || start < protomodel::EndOf(known.startTime, known.lifetime);
}

// The client says which offers come and go. What they hold and cost comes from the configuration.
protomodel::shop::OffersCollection TakeOffers(const protomodel::shop::OffersCollection& chosen, const Config& config,
                                              const Profile& profile) {
  const auto& known = profile.offersCollection.OrEmpty();
  auto offers = chosen;
  offers.purchasedAmountByFamily = known.purchasedAmountByFamily;  // the backend's alone
  offers.activeOffers.clear();
  for (const auto& offer : chosen.activeOffers) {
    // It may have been on its way while the last piece was bought.
    if (IsSoldOut(offer->id, config, profile) || FindById(offer->id, offers.activeOffers)) continue;
    const auto* const active = FindById(offer->id, known.activeOffers);
    const auto offerConfig = config.GetOfferConfig(offer->id);
    if (active && IsStillOn(*active, offer->startTime) && !active->reward.empty())
      offers.activeOffers.emplace_back(*active);
    else if (const auto made = offerConfig
                                   ? offerConfig->GenerateOffer(profile, config, std::min(offer->startTime, Now()),
                                                                offer->assetarioGroup)
                                   : std::nullopt)
      offers.activeOffers.emplace_back(*made);
  }
  return offers;
}

}  // namespace

void AddShopAnswers(const Config& config, Answers& answers) {
  OnPurchase(answers, calls::Purchase,
             [&config](Profile& profile, const auto& request, const auto& payment, auto& response) {
               return Purchase(request, payment, config, profile, response);
             });
  answers.On(calls::RefreshDailyOffers, [&config](Player& player, const auto&...) {
    using Result = RefreshDailyOffersResponse::Result;
    if (!Pay(CurrencyId::Tokens, config.dailyOffersSettings.OrEmpty().refreshPrice, config, player.profile))
      return Result::NotEnoughResources;
    DailyOfferOps::Refresh(player.profile, config);
    return Result::Success;
  });
  OnPurchase(answers, calls::PurchaseOffer,
             [&config](Profile& profile, const auto& request, const auto& payment, auto& response) {
               return PurchaseOffer(request, payment, config, profile, response);
             });
  answers.On(calls::UpdateOfferCollection, [&config](Player& player, const auto& request, const auto&) {
    if (!request.collection) return false;
    player.profile.offersCollection = TakeOffers(*request.collection, config, player.profile);
    return true;
  });
  answers.On(calls::ExchangeCurrency, [&config](Player& player, const auto& request, auto& response) {
    return Exchange(request, config, player.profile, response);
  });

  answers.On(calls::OneTimeReward, [&config](Player& player, const auto& request, auto& response) {
    using Result = OneTimeRewardResponse::Result;
    const auto& reward = config.oneTimeRewards.Get(request.id);
    if (!reward) return Result::NotFound;
    if (!AddOnce(request.id, player.profile.collectedOneTimeRewards)) return Result::AlreadyApplied;
    response.addedItems = Grant(reward->reward, config, player.profile);
    return Result::Success;
  });
  answers.On(calls::CollectRatingReward, [&config](Player& player, const auto& request, auto& response) {
    using Result = CollectRatingRewardResponse::Result;
    const auto* const reward = FindById(request.id, config.ratingRewards);
    if (!reward) return Result::NotFound;
    if (reward->points > player.profile.ratingTotalMax) return Result::NotAvailable;
    if (!AddOnce(request.id, player.profile.leagues.Set().collectedRatingRewards)) return Result::AlreadyCollected;
    response.addedItems = Grant(reward->reward, config, player.profile);
    ServerNeedSender::SendNeedEvent(NeedType::LeagueRewardReceived, std::string(request.id), player.profile, config);
    return Result::Success;
  });

  answers.Refuse(calls::GetProductsPrice, calls::InitSteamPurchase, calls::FinalizeSteamPurchase,
                 calls::CollectSteamDlcReward);
}

}  // namespace game
