// The ways to pay that go past the device's store.
#pragma once

#include <cstdint>
#include <string>

#include "ui/routes/purchases.h"

namespace game {
class IApplicationLifecycleNotifier;
class IFeatureFlags;
}  // namespace game

namespace game::purchases {

// A store that takes every purchase and names every price while it is available.
class IPurchaseController : public virtual Object {
 public:
  virtual bool IsAvailable() const = 0;
  virtual std::string Currency() const = 0;
  virtual Task<> Initialize() = 0;
  virtual double GetProductPrice(const std::string& configProductId) const = 0;
  virtual Task<PurchaseResult> Purchase(ItemData item, std::string configProductId) = 0;
};

class EmptyPurchaseController final : public Implements<IPurchaseController> {
 public:
  bool IsAvailable() const override { return false; }
  std::string Currency() const override { return ""; }
  Task<> Initialize() override { return CompletedTask(); }
  double GetProductPrice(const std::string&) const override { return 0; }
  Task<PurchaseResult> Purchase(ItemData, std::string) override { return FromResult(PurchaseResult::Failed); }
};

enum class YooMoneyPurchaseResult : std::uint8_t { Success, Pending, FailedToCreatePayment };

// Prices in roubles may be paid on a web page. What was paid there comes by mail.
class IYooMoneyPaymentsFacade : public virtual Object {
 public:
  virtual bool IsYooMoneyApplicable(const std::string& isoCurrencyCode) = 0;
  virtual Task<YooMoneyPurchaseResult> Purchase(ItemData item, std::string productId, std::string itemDescription) = 0;
};

class YooMoneyPaymentsFacade final : public Implements<IYooMoneyPaymentsFacade> {
 public:
  YooMoneyPaymentsFacade(std::shared_ptr<IFeatureFlags> featureFlags,
                         std::shared_ptr<IApplicationLifecycleNotifier> applicationLifecycleNotifier);

  bool IsYooMoneyApplicable(const std::string& isoCurrencyCode) override;
  Task<YooMoneyPurchaseResult> Purchase(ItemData item, std::string productId, std::string itemDescription) override;

 private:
  const std::shared_ptr<IFeatureFlags> _featureFlags;
  const std::shared_ptr<IApplicationLifecycleNotifier> _applicationLifecycleNotifier;
};

}  // namespace game::purchases
