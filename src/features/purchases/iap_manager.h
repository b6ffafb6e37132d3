// The one road to the device's store. What is bought is noted before the player pays; the backend checks the receipt
// and grants the goods; only then is the store told that the purchase is done. Whatever breaks in between, the store
// delivers the purchase again, at the latest after the next start.
//
// StorePayments knows whose a payment is, and what for. What isn't the present player's waits until another logs in.
#pragma once

#include <chrono>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <unordered_map>

#include "features/purchases/other_stores.h"
#include "meta/server/of_player.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/config/config.h"
#include "services/store/in_app_store.h"
#include "telemetry/analytics/product_prices.h"
#include "ui/routes/purchases.h"

namespace game::purchases {

class IAPManager final : public Implements<IIAPManager, IProductPrices> {
 public:
  IAPManager(std::shared_ptr<Resolver> resolver, std::shared_ptr<IInAppStore> store,
             std::shared_ptr<IapEventBus> dispatcher, std::shared_ptr<IPurchaseController> purchaseController,
             std::shared_ptr<IYooMoneyPaymentsFacade> yooMoneyPaymentsFacade,
             std::shared_ptr<IFeatureFlags> featureFlags);

  void Initialize();  // once, when the configuration is there

  void PurchaseItem(ItemData item, Handler handler) override;
  void PurchaseProduct(ItemData item, std::string configProductId, Handler handler) override;
  ProductPrice GetConfigProductPrice(const std::string& configProductId) override;

 private:
  enum class InitializationState : std::uint8_t { None, Initializing, Success, Failed };
  struct PurchaseOpts {  // a paid purchase on its way through the backend
    protomodel::config::PurchaseType type{};
    std::string id;
    std::string subId;  // the part of an offer
    StoreProduct product;
  };

  void OfferProducts();
  void OnInitialized();
  void OnInitializationFailed(const std::string& reason, const std::string& message);
  void OnDelivered(const StoreProduct& product);
  void OnLogin(const AuthenticatedEvent& event);
  void ProcessDeferred(const StoreProduct& product);
  void OnPurchaseFailed(const StoreProduct& product, StoreFailureReason reason, const std::string& message);

  Task<> Purchase(ItemData item, std::string productId, Handler handler);
  Task<> ProcessPurchase(StoreProduct product);
  static PurchaseOpts Describe(const StoreProduct& product, const ItemData& item);
  static Task<Purchased> Validate(const PurchaseOpts& purchase);
  bool Settle(const PurchaseOpts& purchase, const Purchased& purchased);
  InstructionPtr LeadToReveal(const Items& items) const;

  void Tell(const std::string& productId, PurchaseResult result, InstructionPtr next, bool isFinal);
  static void Report(const StoreProduct& product, const ItemData& item, const Items& items, bool isTest, bool isSuccess,
                     const std::string& failureReason);

  const std::shared_ptr<Resolver> _resolver;
  const std::shared_ptr<IInAppStore> _store;
  const std::shared_ptr<IapEventBus> _dispatcher;
  const std::shared_ptr<IPurchaseController> _purchaseController;
  const std::shared_ptr<IYooMoneyPaymentsFacade> _yooMoneyPaymentsFacade;
  const std::shared_ptr<IFeatureFlags> _featureFlags;

  InitializationState _state = InitializationState::None;
  GameTime::Duration _timeOfInitializationStart{};
  std::unordered_map<std::string, Handler> _purchaseHandlers;  // by product: one purchase of each at a time
  std::set<std::string> _ordered;                              // products, from the press until the store opens
  std::map<std::string, StoreProduct> _delivered;  // by transaction, until the backend has granted or refused them
  std::set<std::string> _processed;                // transactions that are with the backend, or will be sent again
  std::set<std::string> _named;                    // transactions that have been delivered since the store began
  LastPlayer _player;
};

}  // namespace game::purchases
