/*
 * Turns a payment into goods, statistics and mail. Read takes the order out of the store's
 * receipt, and GiveOffer then grants an offer's reward, books the payment and updates the offer's
 * counters. The parcel that BookPayment files under the order's id is also the proof that IsBooked
 * looks for, so an order counts as taken once its parcel is in either half of the mailbox. Ads
 * come in by another door: CreditOfferAd counts them and ends in the same GiveOffer, with an order
 * id made on the spot.
 */
#include "backend/store_purchases.h"

#include <algorithm>
#include <iterator>
#include <nlohmann/json.hpp>
#include <utility>

#include "backend/pass_sales.h"
#include "backend/players.h"
#include "meta/items/item_parser.h"
#include "meta/rules/lists.h"
#include "meta/rules/offer_item_data.h"
#include "platform/core/format.h"
#include "platform/core/guid.h"
#include "platform/core/json.h"
#include "platform/core/text.h"
#include "protomodel/accumulatedad/ad.proto.h"
#include "protomodel/clock.h"
#include "protomodel/config/config.h"
#include "protomodel/player/mail/mail.proto.h"
#include "protomodel/player/profile.h"
#include "protomodel/shop/i_offer_config.h"
#include "protomodel/shop/offer.h"
#include "protomodel/shop/offer_config.h"
#include "protomodel/shop/shop.proto.h"

namespace game {
namespace {

// The window of the pass sells an offer's parts in the order of its kinds.
PassKind KindOfPass(std::string_view offerId, std::string_view partId, const Config& config) {
  const auto& offer = config.offers.Get(offerId).OrEmpty();
  if (offer.visualization != protomodel::shop::OfferVisualization::BattlePass) return PassKind::Normal;
  // The part's place in the composition is the number of its kind: the second part has index 1.
  // For a part that isn't listed, find gives the end, the index equals the size, and the kind is
  // Normal.
  const auto part = std::ranges::find(offer.composition, partId) - offer.composition.begin();
  return part < std::ssize(offer.composition) ? static_cast<PassKind>(part) : PassKind::Normal;
}

// Returns only what was really given. A pass that GivePass turns down leaves no token, and
// BookPayment treats a payment without tokens differently.
ItemTokens GiveGoods(std::string_view reward, PassKind pass, const Config& config, Profile& profile) {
  ItemTokens goods;
  for (const auto& item : ItemParser::Parse(reward, config)) {
    if (!item->As<BattlePassPremiumItem>())
      std::ranges::move(Grant(item->ToString(), config, profile), std::back_inserter(goods));
    else if (GivePass(pass, config, profile))
      goods.emplace_back(item->ToString());
  }
  return goods;
}

}  // namespace

std::optional<StorePayment> StorePayment::Read(std::string_view receipt) {
  using nlohmann::json;
  try {
    // The receipt is JSON within JSON within JSON: "Payload" and "json" hold texts that must be
    // parsed again. A missing key or a wrong type at any level throws, and ends as nullopt.
    const auto payload = json::parse(json::parse(receipt).at("Payload").get<std::string>());
    const auto order = json::parse(payload.at("json").get<std::string>());
    StorePayment payment{order.at("orderId"), order.at("productId")};
    // The order id becomes a key in the profile's mailbox, so its length is bounded here, before
    // anything is stored.
    return payment.orderId.size() <= kLongestName ? std::optional(std::move(payment)) : std::nullopt;
  } catch (const json::exception&) {
    return std::nullopt;
  }
}

bool IsFor(std::string_view productId, const std::optional<StorePayment>& payment) {
  return payment && payment->productId == productId;
}

bool IsBooked(const StorePayment& payment, const Profile& profile) {
  const auto& mailbox = profile.mailbox.OrEmpty();
  return mailbox.new_.Find(payment.orderId) || mailbox.old.Find(payment.orderId);
}

void BookPayment(const StorePayment& payment, std::string_view boughtId, const ItemTokens& goods, const Config& config,
                 Profile& profile) {
  const double price = config.products.Get(payment.productId).OrEmpty().price;
  // Without a price above zero the statistics stay as they are, but the parcel below is filed all
  // the same.
  if (price > 0) {
    auto& info = profile.gameInfo.Set();
    info.priceOfPurchases += price;
    ++info.purchasesCount;
    auto& purchase = info.purchasesLast30Days.emplace_back().Set();
    purchase.id = payment.orderId;
    purchase.timestamp.Set().seconds = protomodel::SynchronizedNow() / 1000;
    purchase.price = price;
  }

  protomodel::player::mail::Parcel parcel;
  parcel.id = payment.orderId;
  parcel.timestamp = protomodel::SynchronizedNow();
  parcel.type = protomodel::player::mail::ParcelType::DefaultStorePurchase;
  parcel.items = Join(std::vector<std::string>(goods.begin(), goods.end()), ",");
  parcel.message = ToJson(DefaultStoreTransaction{std::string(boughtId)});
  parcel.applied = true;
  parcel.actualPriceUsd = price;
  // A payment without goods goes straight to the old mail. IsBooked searches both halves, so its
  // receipt is used up either way.
  auto& mailbox = profile.mailbox.Set();
  (goods.empty() ? mailbox.old : mailbox.new_).Set(parcel.id, parcel);
}

ItemTokens GiveOffer(const protomodel::shop::Offer& offer, std::string_view partId, const StorePayment& payment,
                     const Config& config, Profile& profile) {
  const std::string id = offer.id;
  const auto goods = GiveGoods(offer.reward, KindOfPass(id, partId, config), config, profile);
  BookPayment(payment, Format("{0}|{1}", id, partId), goods, config, profile);
  const int bought = ++profile.purchasedOfferAmountById[id];
  const auto offerConfig = config.GetOfferConfig(id);
  if (!offerConfig) return goods;
  auto& offers = profile.offersCollection.Set();
  if (!offerConfig->Family().empty()) ++offers.purchasedAmountByFamily[offerConfig->Family()];
  // With a quantity of 3, the first two purchases leave the offer active and the third removes it.
  // A repeatable offer is removed at each purchase.
  if (bought >= offerConfig->Quantity() || offerConfig->Repeatable())
    std::erase_if(offers.activeOffers, [&](const auto& one) { return one->id == id; });
  return goods;
}

void CreditOfferAd(std::string_view offerId, std::string_view partId, const Config& config, Profile& profile) {
  auto* const offer = FindById(offerId, profile.offersCollection.Set().activeOffers);
  const int price = config.subOffers.Get(partId).OrEmpty().adConfig.OrEmpty().adAmount;
  // The increment comes last, so an ad for a part without an ad price isn't counted. At a price of
  // 3, two ads only raise the counter, and the third resets it and gives the goods.
  if (!offer || price <= 0 || ++offer->watchedAds < price) return;
  offer->watchedAds = 0;
  // Passes a copy, because GiveOffer may erase the offer from the very list that this pointer
  // leads into.
  GiveOffer(protomodel::shop::Offer(*offer), partId, {NewGuid(), ""}, config, profile);
}

}  // namespace game
