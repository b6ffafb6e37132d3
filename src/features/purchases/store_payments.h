// Whose each payment in the device's store is, and what it is for. The store names only the product, perhaps days
// later, when another player is there. So the first new payment that it names after its sheet has opened is written
// down as the one that was ordered, and from then on it is known by its transaction.
#pragma once

#include <string>
#include <vector>

#include "ui/routes/purchases.h"

namespace game::purchases {

class StorePayments {
 public:
  static void Expect(const std::string& productId, const ItemData& item);  // the store's sheet opens for the player
  static void CallOff(const std::string& productId);                       // and closes without a payment
  static bool IsExpected(const std::string& productId);                    // until its payment is claimed

  // What the present player gets for a payment, which from then on is his if it was nobody's. Empty for a pass between
  // two seasons, and if it is another's, or was refused. Such a one may also be the store's answer to a new order, as
  // for something that is still owned. `open` are the product's transactions.
  static ItemData Claim(const std::string& productId, const std::string& transactionId,
                        const std::vector<std::string>& open, bool isAnswer = false);

  static void Refuse(const std::string& productId, const std::string& transactionId);  // for good, by the backend
};

}  // namespace game::purchases
