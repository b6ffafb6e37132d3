/*
 * Offers a screen a purchase it can await, passing the order to the manager.
 */
#pragma once

#include "platform/tasks/one_at_a_time.h"
#include "ui/routes/purchases.h"

namespace game::purchases {

// One for each screen that buys.
class IAPPurchaser final : public Implements<IIAPPurchaser> {
 public:
  explicit IAPPurchaser(std::shared_ptr<IIAPManager> manager) : _manager(std::move(manager)) {}

  Task<PurchaseResponse> Purchase(ItemData itemData, std::string productId, CancellationToken token) override;

 private:
  const std::shared_ptr<IIAPManager> _manager;
  // Purchase holds it for its whole run, so orders can't overlap.
  OneAtATime _purchase;
};

}  // namespace game::purchases
