/*
 * Sells the store's products through a payment page and delivers them as if the store had been
 * paid. CreatePaymentLink opens a payment at the configured price. Once it is paid,
 * DeliverWebPayment has Purchase write a receipt in the store's form and put it through the same
 * answers that a client's call would reach. Whether that worked is read from the mailbox and not
 * from the response: the payment's id is also the order id, under which a booked purchase leaves
 * its parcel. That parcel is then rewritten as one of a web payment.
 */
#include "backend/web_payments.h"

#include <nlohmann/json.hpp>

#include "meta/items/item.h"
#include "meta/rules/offer_item_data.h"
#include "net/calls/event_calls.h"
#include "net/calls/quest_calls.h"
#include "net/calls/shop_calls.h"
#include "platform/core/format.h"
#include "platform/core/guid.h"
#include "platform/core/text.h"
#include "protomodel/player/mail/mail.proto.h"
#include "protomodel/shop/shop.proto.h"

namespace game {
namespace {

using Json = nlohmann::ordered_json;
using protomodel::config::PurchaseType;

// The configuration's name for a product of the store.
std::string FindProduct(std::string_view storeId, const Config& config) {
  // Clients name a product by the store's id, while the rest of the code uses the configuration's
  // key. An empty result means that no product matches.
  for (const auto& [id, product] : config.products)
    if (product->googlePlay == storeId) return std::string(id);
  return {};
}

// Mirrors what StorePayment::Read unpacks: the order is dumped to text, put under "json", dumped
// again and put under "Payload". A change to one needs the same change to the other.
std::string ReceiptFor(const WebPayment& payment) {
  const Json order{{"orderId", payment.id}, {"productId", payment.productId}};
  return Json{{"Payload", Json{{"json", order.dump()}}.dump()}}.dump();
}

// Asks as the client does after a payment in the store. Returns the item that stands for goods which are none.
std::string Purchase(const WebPayment& payment, const Config& config, const Answers& answers, Player& player) {
  const auto bought = OfferItemData::FromString(payment.itemId);
  // For an offer's part this is the part's id, and otherwise the id of the whole.
  auto itemId = bought.SubOfferId.value_or(bought.OfferId);
  const auto ask = [&](const auto& call, auto request) {
    request.receipt = ReceiptFor(payment);
    // The same id as in the receipt, so the key stays the same if a payment is delivered again.
    request.idempotenceKey = payment.id;
    (*answers.Find(call.method))(player, protomodel::Serialize(request));
  };
  // An item whose type isn't found falls to the default, which asks for nothing. No parcel appears
  // then, and DeliverWebPayment returns false.
  switch (config.FindPurchaseTypeByItemId(itemId, payment.productId).value_or(PurchaseType::Playgap)) {
    case PurchaseType::Item: {
      protomodel::rpc::PurchaseRequest request;
      request.itemId = itemId;
      ask(calls::Purchase, std::move(request));
      return {};
    }
    case PurchaseType::Offer: {
      protomodel::rpc::PurchaseOfferRequest request;
      request.offerId = bought.OfferId;
      request.subOfferId = itemId;
      ask(calls::PurchaseOffer, std::move(request));
      return {};
    }
    case PurchaseType::BattlePass: {
      protomodel::rpc::PurchaseBattlePassRequest request;
      request.passId = itemId;
      request.productId = payment.productId;
      ask(calls::PurchaseBattlePass, std::move(request));
      return std::string(BattlePassPremiumItem::PassPremiumId);
    }
    case PurchaseType::GrowthFund: {
      protomodel::rpc::PurchaseGrowthFundRequest request;
      // Without the prefix the fund's id stays unset in the request, but the item's full id is
      // returned in either case.
      if (itemId.starts_with(GrowthFundItem::GrowthFundPrefix))
        request.fundId = itemId.substr(GrowthFundItem::GrowthFundPrefix.size());
      ask(calls::PurchaseGrowthFund, std::move(request));
      return itemId;
    }
    case PurchaseType::EventPass: {
      protomodel::rpc::PurchaseEventPassRequest request;
      request.eventId = Replaced(itemId, EventPassItem::Prefix, "");
      ask(calls::PurchaseEventPass, std::move(request));
      return itemId;
    }
    default: return {};
  }
}

}  // namespace

void AddWebPaymentAnswers(OutsideServices& services, const Config& config, Answers& answers) {
  answers.On(calls::CreatePaymentLink, [&](const Player& player, const auto& request, auto& response) {
    const auto product = FindProduct(request.productId, config);
    if (product.empty()) return false;
    response.paymentLink = services.OpenPayment({.id = NewGuid(),
                                                 .playerId = player.id,
                                                 .itemId = request.itemId,
                                                 .productId = product,
                                                 .description = request.description,
                                                 .price = config.products.At(product)->price});
    return true;
  });
}

// Returns whether the payment is booked, so a repeated delivery of one that was booked before
// succeeds too.
bool DeliverWebPayment(const WebPayment& payment, const Config& config, const Answers& answers, Player& player) {
  const auto name = Purchase(payment, config, answers, player);
  auto& mailbox = player.profile.mailbox.Set();
  auto* const present = mailbox.new_.Find(payment.id);
  auto* const past = mailbox.old.Find(payment.id);
  if (!present && !past) return false;

  // A copy, because the pointer into the old mail doesn't survive the removal below.
  auto parcel = (present ? *present : *past).OrEmpty();
  parcel.type = protomodel::player::mail::ParcelType::Yoomoney;
  // Passes and funds may leave a parcel without items. The name from Purchase fills the gap, and
  // is empty for plain items and offers.
  if (parcel.items.empty()) parcel.items = name;
  parcel.message = Json{{"ItemId", payment.itemId},
                        {"TransactionId", payment.id},
                        {"PurchaseResult", "Success"},
                        {"IsoCurrencyCode", "USD"},
                        {"Price", Format("{0:F2}", payment.price)},
                        {"PlatformSpecificProductId", std::string(config.products.At(payment.productId)->googlePlay)}}
                       .dump();
  // A parcel without goods was filed as old. It moves to the new mail under the same id, so the
  // player sees it and IsBooked still finds it.
  mailbox.old.Remove(payment.id);
  mailbox.new_.Set(payment.id, parcel);
  return true;
}

}  // namespace game
