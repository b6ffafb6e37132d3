/*
 * Turns the message of a purchase's parcel into analytics events, or into the id of the offer that
 * was bought. Each function switches on the parcel's type, which decides how the message is
 * parsed: as a web order, as a Transaction or as an event of the game hub. ReportPurchase passes
 * the items along by value, so that a report can drop those of a battle pass without touching the
 * caller's. A purchase and the gain of its items are separate events, and no gain is sent for an
 * empty list.
 */
#include "features/purchases/parcel_reports.h"

#include <algorithm>
#include <nlohmann/json.hpp>

#include "framework/logging/log_manager.h"
#include "meta/rules/offer_item_data.h"
#include "meta/server/meta_server.h"
#include "platform/core/json.h"
#include "platform/core/json_document.h"
#include "platform/core/text.h"
#include "protomodel/config/config.h"
#include "protomodel/player/mail/mail.proto.h"
#include "protomodel/shop/shop.proto.h"
#include "telemetry/analytics/payment_records.h"
#include "telemetry/analytics/purchase_analytics.h"

namespace game::purchases {

// Declared just to name the log below after it; the definition isn't needed here.
class MailProcessor;

namespace {

using protomodel::player::mail::Parcel;
using protomodel::player::mail::ParcelType;
using SourceType = ItemSource::SourceType;

const LoggerOf<MailProcessor> s_log;

// A payment by link or in the desktop's store. Its members may be written in any letter case.
struct Transaction {
  // Text that isn't JSON makes parse throw, which ends the whole report. A missing member doesn't:
  // it leaves an empty string.
  explicit Transaction(const std::string& text) {
    const auto json = nlohmann::json::parse(text);
    const auto member = [&](std::string_view name) {
      // A null counts as missing. Strings come without their quotes and anything else as JSON
      // text, so a Price of 149 and one of "149" both give 149.
      for (const auto& [key, value] : json.items())
        if (EqualIgnoringCase(key, name) && !value.is_null())
          return value.is_string() ? value.get<std::string>() : value.dump();
      return std::string();
    };
    ItemId = member("ItemId");
    TransactionId = member("TransactionId");
    // A missing or unknown result counts as Failed, so that it can't be reported as a success.
    Result = ParseEnum<PurchaseResult>(member("PurchaseResult"), true).value_or(PurchaseResult::Failed);
    IsoCurrencyCode = member("IsoCurrencyCode");
    Price = member("Price");
    PlatformSpecificProductId = member("PlatformSpecificProductId");
  }

  std::string GetConfigProductId() const {
    // The record knows the product by its id in the store, while analytics wants the key in the
    // configuration. The result is empty when no product has that id.
    const auto config = MetaServer::Config();
    for (const auto& [id, product] : config->products)
      if (product->googlePlay == PlatformSpecificProductId) return id;
    return {};
  }

  std::string ItemId;  // an item, or "offer|part"
  std::string TransactionId;
  PurchaseResult Result;
  std::string IsoCurrencyCode;
  std::string Price;
  std::string PlatformSpecificProductId;
};

bool IsBattlePass(const std::string& itemId, const std::string& productId) {
  return MetaServer::Config()->FindPurchaseTypeByItemId(itemId, productId) ==
         protomodel::config::PurchaseType::BattlePass;
}

void ReportGain(const Items& items, SourceType type, const std::string& sourceId) {
  if (!items.empty()) ZellAnalytics::ItemGain(ItemGainedEvent().Setup(items, ItemSource{type, sourceId}));
}

// The reference points into the transaction, so it is good for as long as that lives. A missing
// order and an order without a bundle raise the same error.
const WebOrderTransaction::OrderItem& BundleOf(const WebOrderTransaction& transaction) {
  const auto* const bundle = transaction.order ? transaction.order->GetBundleItem() : nullptr;
  if (!bundle) throw FormatException("The order has no bundle.");
  return *bundle;
}

void ReportWebOrder(const std::string& message, Items items) {
  const WebOrderTransaction transaction(message);
  // The purchase of a battle pass is still reported, but without items, and ReportGain then sends
  // nothing.
  if (transaction.order && transaction.order->IsBattlesPass()) items.clear();
  PurchaseAnalytics::Purchase(transaction, items);
  ReportGain(items, SourceType::Purchase, BundleOf(transaction).sku);
}

void ReportTransaction(const std::string& message, const std::string& shopName, Items items) {
  const Transaction transaction(message);
  if (IsBattlePass(transaction.ItemId, transaction.PlatformSpecificProductId)) items.clear();
  // For "starter|gems" the report has gems as itemId and starter as offerId. For plain "gems"
  // itemId is gems and offerId stays empty. The gain below names the whole ItemId as its source in
  // both cases.
  const auto bought = OfferItemData::FromString(transaction.ItemId);
  const bool isSuccess = transaction.Result == PurchaseResult::Success;
  PurchaseAnalytics::PurchaseInAlternativeShop({.productId = transaction.GetConfigProductId(),
                                                .platformProductId = transaction.PlatformSpecificProductId,
                                                .transactionId = transaction.TransactionId,
                                                .price = transaction.Price,
                                                .isoCurrencyCode = transaction.IsoCurrencyCode,
                                                .itemId = bought.SubOfferId.value_or(bought.OfferId),
                                                .offerId = bought.SubOfferId ? bought.OfferId : "",
                                                .isSuccess = isSuccess,
                                                .failureReason = isSuccess ? "" : ToString(transaction.Result)},
                                               shopName, items);
  ReportGain(items, SourceType::Purchase, transaction.ItemId);
}

void ReportGameHubEvent(const std::string& message, Items items) {
  // The kind is searched for in the raw text of the message, not in a parsed member. The first
  // branch that matches wins, so their order counts if a message contains more than one of these
  // names.
  const auto isOfKind = [&](std::string_view kind) { return message.find(kind) != std::string::npos; };
  const GameHubTransaction event(message);
  const auto unlessBattlePass = IsBattlePass(event.Sku, event.Sku) ? Items() : items;
  if (isOfKind("hub.daily_reward_claim")) {
    ReportGain(items, SourceType::AghanimDailyReward, event.Sku);
  } else if (isOfKind("order.paid")) {
    // A single item priced in reward points makes the whole order one paid in points. No money has
    // changed hands then, so no purchase is reported, just the gain under a source of its own.
    const bool isPaidInPoints = std::ranges::count(event.Items, GameHubTransaction::RewardPointsCurrency,
                                                   &GameHubTransaction::HubItem::Currency) > 0;
    if (!isPaidInPoints) PurchaseAnalytics::Purchase(event, unlessBattlePass);
    ReportGain(unlessBattlePass, isPaidInPoints ? SourceType::AghanimRewardPointsPurchase : SourceType::Purchase,
               event.Sku);
  } else if (isOfKind("hub.loyalty_claim")) {
    ReportGain(unlessBattlePass, SourceType::AghanimLoyaltyProgram, event.Sku);
  } else if (isOfKind("coupon.redeemed")) {
    // The code is the last word of the reason: "Coupon SPRING" gives SPRING, and with the sku gems
    // the source is "SPRING|gems". Without a space rfind gives npos, which plus 1 is 0, so the
    // whole reason is taken.
    const auto coupon = event.Reason.substr(event.Reason.rfind(' ') + 1);
    ReportGain(items, SourceType::AghanimCouponRedeemed, coupon + "|" + event.Sku);
  } else {
    s_log.Error("AghanimMailProcess: don't recognize type of Aghanim mail to send analytics");
  }
}

}  // namespace

void ReportPurchase(const Parcel& parcel, Items items) {
  switch (parcel.type) {
    case ParcelType::XsollaPurchase: return ReportWebOrder(parcel.message, std::move(items));
    case ParcelType::Yoomoney: return ReportTransaction(parcel.message, "YooMoney", std::move(items));
    case ParcelType::Steam: return ReportTransaction(parcel.message, "Steam", std::move(items));
    case ParcelType::AghanimPurchase: return ReportGameHubEvent(parcel.message, std::move(items));
    // Purchases in the device's store end here too and send nothing, though BoughtOfferId does
    // read their parcels.
    default: return;
  }
}

std::string BoughtOfferId(const Parcel& parcel) {
  switch (parcel.type) {
    // The transaction is a temporary, but it lives until the sku has been copied into the result.
    case ParcelType::XsollaPurchase: return BundleOf(WebOrderTransaction(parcel.message)).sku;
    case ParcelType::Yoomoney: return OfferItemData::FromString(Transaction(parcel.message).ItemId).OfferId;
    case ParcelType::DefaultStorePurchase:
      return OfferItemData::FromString(FromJson<DefaultStoreTransaction>(parcel.message).ItemId).OfferId;
    default: return {};
  }
}

}  // namespace game::purchases
