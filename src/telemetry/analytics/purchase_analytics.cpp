/*
 * Turns a finished or failed purchase into analytics events and a revenue record. The public
 * methods for each kind of shop send the revenue where there is any, then hand PurchaseInternal
 * the common data together with a callback that adds what is particular to the shop.
 * PurchaseInternal sends one "purchase" event, then one "purchaseContent" for each granted item if
 * the purchase succeeded, and flushes. Purchases from the device's store and from alternative
 * shops both pass through ReportStorePurchase, which needs the configuration to tell the type of
 * the purchase. The methods keep no state of their own.
 */
#include "telemetry/analytics/purchase_analytics.h"

#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "meta/server/item_traits.h"
#include "meta/server/meta_server.h"
#include "protomodel/battlepass/battlePass.proto.h"
#include "protomodel/leagues/league.proto.h"
#include "protomodel/player/profile.h"
#include "protomodel/shop/i_offer_config.h"
#include "protomodel/shop/shop.proto.h"
#include "telemetry/analytics/analytics_providers.h"
#include "telemetry/analytics/find_ignoring_case.h"
#include "telemetry/analytics/payment_records.h"
#include "telemetry/analytics/product_prices.h"
#include "telemetry/analytics/user_properties_handler.h"

namespace game {
namespace {

using protomodel::config::kPlayGapBpItemId;

const LoggerOf<ZellAnalytics> s_log;

// Leads from a product, a shop item or the growth fund to the product's googlePlay id. An exact
// product id skips the shop items, so a shop item of the same name can't redirect it. Upper and
// lower case are ignored in the later lookups, and an id that leads to no product comes back as
// far as it was resolved.
std::string StoreProductIdOf(std::string id) {
  const auto config = MetaServer::Config();
  if (!config->products.Find(id)) {
    if (const auto* const item = FindIgnoringCase(config->shopItems, id)) id = item->productId;
    if (EqualIgnoringCase(id, GrowthFundItem::GrowthFundId)) id = config->growthFund.OrEmpty().productId;
  }
  const auto* const product = FindIgnoringCase(config->products, id);
  return product ? std::string(product->googlePlay) : id;
}

// Describes one granted item. The configPrice is 0 whatever the item, because an item within a
// purchase has no price of its own here. The nation and card name are added for unit cards and
// generals that have a nation, not for other items.
void FillContent(AnalyticsProperties& properties, const Item& item) {
  properties.Add("productName", item.Id).AddIfAny("productType", UserPropertiesHandler::GetProductType(&item));
  if (const auto nation = GetItemNation(&item); nation && (item.As<CardShardItem>() || item.As<GeneralItem>()))
    properties.Add("cardNation", nation).Add("cardName", item.Id);
  properties.Add("configPrice", 0).AddIfAny("productRarity", GetItemRarity(&item));
}

// With several items the first one decides: a SubscriptionDay in front makes it a "subscription",
// anything else a "bundle". Rarity is given for a single item, and an empty list adds nothing.
void FillProductType(AnalyticsProperties& properties, const Items& items) {
  if (items.size() > 1) properties.Add("productType", items[0]->As<SubscriptionDay>() ? "subscription" : "bundle");
  if (items.size() == 1)
    properties.AddIfAny("productType", UserPropertiesHandler::GetProductType(items[0].get()))
        .AddIfAny("productRarity", GetItemRarity(items[0].get()));
}

// A failed purchase brings no revenue, though its "purchase" event is still sent with the reason.
void SendRevenue(const StorePurchase& purchase) {
  if (purchase.isSuccess)
    ZellAnalytics::SendTransaction(
        {purchase.productId, purchase.price, purchase.isoCurrencyCode, purchase.transactionId});
}

}  // namespace

void PurchaseAnalytics::Purchase(const StorePurchase& purchase, const std::string& receipt, const Items& addedItems,
                                 bool isTest, const std::string& screenName) {
  if (isTest) return;
  // Revenue goes out before the checks below, so it is counted even when nobody remembers which
  // item the purchase was for and no event follows. It carries the transaction id as the caller
  // gave it.
  SendRevenue(purchase);
  auto reported = purchase;
  // FindPurchaseTypeByItemId takes this id as well. Alternative shops bring their own, while here
  // the configuration's product id stands in for it.
  reported.platformProductId = purchase.productId;
  // This pass has the same id as product and as item, so a forgotten item id can be restored from
  // the product.
  if (reported.itemId.empty() && EqualIgnoringCase(purchase.productId, kPlayGapBpItemId))
    reported.itemId = purchase.productId;
  if (reported.itemId.empty()) return;
  const auto record = TransactionReceipt::Read(receipt);
  // The order id in the receipt replaces the transaction id in the events. If the receipt can't be
  // read or has no order id, the given one stays.
  if (const auto orderId = record ? record->GetOrderId() : ""; !orderId.empty()) reported.transactionId = orderId;
  ReportStorePurchase(reported, record ? record->Store : "Unparsed_receipt",
                      EqualIgnoringCase(reported.itemId, kPlayGapBpItemId) ? "Playgap" : screenName, addedItems);
}

// The shop's name also serves as the screen name. The purchase is passed on unchanged, so its own
// transaction id and platform product id are used.
void PurchaseAnalytics::PurchaseInAlternativeShop(const StorePurchase& purchase, const std::string& shopName,
                                                  const Items& addedItems) {
  SendRevenue(purchase);
  ReportStorePurchase(purchase, shopName, shopName, addedItems);
}

void PurchaseAnalytics::ReportStorePurchase(const StorePurchase& purchase, const std::string& shopName,
                                            const std::string& screenName, const Items& addedItems) {
  const auto type = MetaServer::Config()->FindPurchaseTypeByItemId(purchase.itemId, purchase.platformProductId);
  // Without a type no event is sent, only this error is logged. Revenue may have gone out already.
  if (!type) return s_log.Error("Failed FindPurchaseTypeByItemId by ItemId: {0}", purchase.itemId);
  // A battle pass is reported under the id of the player's current pass. If the configuration
  // lacks that pass, the id is empty and productName falls back to the item id.
  const auto passId = type == PurchaseType::BattlePass ? CurrentBattlePassId() : "";
  PurchaseInternal({purchase.productId, purchase.transactionId, purchase.isSuccess, purchase.failureReason, addedItems,
                    *type, shopName},
                   [&](AnalyticsProperties& properties) {
                     if (type == PurchaseType::Offer) TryFillOfferTypeProperty(properties, purchase.offerId);
                     properties.Add("productName", passId.empty() ? purchase.itemId : passId);
                     FillConfigProductProperties(properties, purchase.productId);
                     FillStoreProductPrice(properties, purchase.productId);
                     properties.Add("screenName", screenName);
                   });
}

// The number of the DLC serves as product id everywhere. It isn't a product of the configuration,
// so IsFromProductConfig is false and the content events report it as it is. Success is the
// default of PurchaseInternalData, and there is no transaction id to give.
void PurchaseAnalytics::PurchaseDesktopStoreDlc(int dlcAppId, float priceInUsd, const Items& addedItems) {
  const std::string shopName = "SteamDlc";
  const auto id = std::to_string(dlcAppId);
  ZellAnalytics::SendTransaction({id, Format("{0}", priceInUsd), "USD", ""});
  PurchaseInternal(
      {.ConfigProductId = id,
       .AddedItems = addedItems,
       .ItemType = PurchaseType::SteamDlc,
       .ShopName = shopName,
       .IsFromProductConfig = false},
      [&](AnalyticsProperties& properties) {
        properties.Add("productName", shopName + "_" + id).Add("configPrice", priceInUsd).Add("productID", id);
        FillStoreProductPrice(properties, id);
        properties.Add("screenName", shopName);
      });
}

// Each product gets a "purchase" event of its own, successful by default. No items are passed, so
// there are no "purchaseContent" events and no product type, and no revenue is sent.
void PurchaseAnalytics::PurchaseThroughOfflineAds(const std::vector<std::string>& products,
                                                  const std::string& screenName) {
  for (const auto& id : products)
    PurchaseInternal({.ConfigProductId = id, .ItemType = PurchaseType::Playgap, .ShopName = screenName},
                     [&](AnalyticsProperties& properties) { properties.Add("screenName", screenName); });
}

void PurchaseAnalytics::PurchaseInternal(const PurchaseInternalData& data, const ZellAnalytics::Fill& fillSource) {
  ZellAnalytics::SendEvent("purchase", [&](AnalyticsProperties& properties) {
    fillSource(properties);
    properties.Add("success", data.IsSuccess);
    if (!data.IsSuccess) properties.Add("failureReason", data.FailureReason);
    // GetProductType has no name for a battle pass, so it comes from the type of the purchase and
    // not from the items.
    if (data.ItemType == PurchaseType::BattlePass)
      properties.Add("productType", "battlePass");
    else
      FillProductType(properties, data.AddedItems);
    properties.Add("shopName", data.ShopName).AddIfAny("transactionID", data.TransactionId);
  });
  // A failed purchase has granted nothing, so the loop runs over an empty list. The conditional
  // makes a temporary copy, which lives until the loop ends.
  for (const auto& item : data.IsSuccess ? data.AddedItems : Items()) {
    ZellAnalytics::SendEvent("purchaseContent", [&](AnalyticsProperties& properties) {
      properties.Add("productID",
                     data.IsFromProductConfig ? StoreProductIdOf(data.ConfigProductId) : data.ConfigProductId);
      FillContent(properties, *item);
      properties.Add("transactionID", data.TransactionId);
    });
  }
  ZellAnalytics::Flush();
}

// The productID is the googlePlay id and not the configuration's own. For an unknown product
// neither property is added and the event goes out without them.
void PurchaseAnalytics::FillConfigProductProperties(AnalyticsProperties& properties,
                                                    const std::string& configProductId) {
  if (const auto& product = MetaServer::Config()->products.Get(configProductId))
    properties.Add("configPrice", product->price).Add("productID", product->googlePlay);
  else
    s_log.Error("FillConfigProductProperties fail to find configProductId {0}", configProductId);
}

void PurchaseAnalytics::FillStoreProductPrice(AnalyticsProperties& properties, const std::string& configProductId) {
  // The service is looked up at each call, because the purchase manager may take the place of the
  // configured prices later on.
  const auto price = GlobalServices::Get<IProductPrices>()->GetConfigProductPrice(configProductId);
  properties.Add("currencyPrice", price.price).AddIfAny("currency", price.currencyCode);
}

void PurchaseAnalytics::TryFillOfferTypeProperty(AnalyticsProperties& properties, const std::string& offerId) {
  if (const auto offer = MetaServer::Config()->TryGetOfferConfig(offerId))
    properties.Add("offerType", offer->AnalyticsOfferType());
}

std::string PurchaseAnalytics::CurrentBattlePassId() {
  return MetaServer::Config()->battlePasses.Get(MetaServer::Profile()->battlePass.OrEmpty().id).OrEmpty().id;
}

}  // namespace game
