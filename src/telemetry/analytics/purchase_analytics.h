// Reports purchases with money: one event "purchase", one "purchaseContent" for each item that it has granted, and the
// revenue. Like the facade's other senders, these never fail.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "meta/items/item.h"
#include "protomodel/config/config.h"
#include "telemetry/analytics/zell_analytics.h"

namespace game {

struct GameHubTransaction;
struct WebOrderTransaction;

// A purchase in the device's store, or in another store that has told of it by mail.
struct StorePurchase {
  std::string productId;          // of the configuration
  std::string platformProductId;  // what another store calls it
  std::string transactionId;
  std::string price;  // a decimal number in invariant notation
  std::string isoCurrencyCode;
  std::string itemId;  // what the purchase was begun for; empty when that isn't remembered
  std::string offerId;
  bool isSuccess = false;
  std::string failureReason;  // the store's text, or the name of the result
};

class PurchaseAnalytics {
 public:
  // `screenName` is the full class name of the window on top. A test purchase isn't reported.
  static void Purchase(const StorePurchase& purchase, const std::string& receipt, const Items& addedItems, bool isTest,
                       const std::string& screenName);
  static void PurchaseInAlternativeShop(const StorePurchase& purchase, const std::string& shopName,
                                        const Items& addedItems);
  static void PurchaseDesktopStoreDlc(int dlcAppId, float priceInUsd, const Items& addedItems);
  static void PurchaseThroughOfflineAds(const std::vector<std::string>& products, const std::string& screenName);
  static void Purchase(const WebOrderTransaction& transaction, const Items& addedItems);
  static void Purchase(const GameHubTransaction& transaction, const Items& addedItems);

  static void FillConfigProductProperties(AnalyticsProperties& properties, const std::string& configProductId);
  static void FillStoreProductPrice(AnalyticsProperties& properties, const std::string& configProductId);

 private:
  using PurchaseType = protomodel::config::PurchaseType;

  struct PurchaseInternalData {
    std::string ConfigProductId;
    std::string TransactionId;
    bool IsSuccess = true;
    std::string FailureReason;
    Items AddedItems;
    PurchaseType ItemType = PurchaseType::Item;
    std::string ShopName;
    bool IsFromProductConfig = true;  // otherwise the product id is reported as it is
  };

  static void PurchaseInternal(const PurchaseInternalData& data, const ZellAnalytics::Fill& fillSource);
  static void ReportStorePurchase(const StorePurchase& purchase, const std::string& shopName,
                                  const std::string& screenName, const Items& addedItems);
  static void TryFillOfferTypeProperty(AnalyticsProperties& properties, const std::string& offerId);
  static std::string CurrentBattlePassId();  // empty when the configuration doesn't have the profile's
};

}  // namespace game
