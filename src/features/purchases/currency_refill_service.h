#pragma once

#include "ui/routes/purchases.h"

namespace game {
class IUIInputActions;
}

namespace game::purchases {

// Coins come from tokens, every other currency from the bank.
class CurrencyRefillService final : public Implements<ICurrencyRefillService> {
 public:
  explicit CurrencyRefillService(std::shared_ptr<IUIInputActions> uiInputActions)
      : _uiInputActions(std::move(uiInputActions)) {}

  Task<CurrencyCheckResult> CheckAndRefill(protomodel::common::CurrencyId currencyId, int amount,
                                           bool openPreviousWindow) override;

 private:
  Task<CurrencyCheckResult> ExchangeCoins(int amount);
  static Task<CurrencyCheckResult> BuyCurrency(protomodel::common::CurrencyId currencyId, std::int64_t amount,
                                               bool openPreviousWindow);

  const std::shared_ptr<IUIInputActions> _uiInputActions;
};

}  // namespace game::purchases
