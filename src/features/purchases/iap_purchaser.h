#pragma once

#include "platform/tasks/one_at_a_time.h"
#include "ui/routes/purchases.h"

namespace game::purchases {

// An offer may end, or be taken back, in the player's sight.
bool IsStillOffered(const std::string& offerId);

// One for each screen that buys.
class IAPPurchaser final : public Implements<IIAPPurchaser> {
 public:
  explicit IAPPurchaser(std::shared_ptr<IIAPManager> manager) : _manager(std::move(manager)) {}

  Task<PurchaseResponse> Purchase(ItemData itemData, std::string productId, CancellationToken token) override;

 private:
  const std::shared_ptr<IIAPManager> _manager;
  OneAtATime _purchase;
};

}  // namespace game::purchases
