// Remembers what a payment in the store is for. The store names only its product, perhaps days later and on another
// device, so the entries lie in the client's part of the profile: one at most for each product of the configuration.
// The device whose store is being paid knows more by itself: see store_payments.h.
#pragma once

#include <cstdint>
#include <string>

#include "platform/tasks/task.h"
#include "ui/routes/purchases.h"

namespace game::purchases {

class ProductCacheHelper {
 public:
  enum class Caching : std::uint8_t {
    Cached,
    AlreadyCached,  // another purchase of the product hasn't ended
    NotSaved,       // the backend doesn't know the entry, and it is gone again
  };

  static bool IsProductIdCached(const std::string& productId);
  static ItemData GetCachedItem(const std::string& productId);  // empty for a product that isn't cached

  static Task<Caching> CacheItemAsync(std::string productId, ItemData item);  // ends when the backend has the entry
  static void UpdateLifetime(const std::string& productId);                   // the store still knows the purchase
  static void RemoveFromCache(const std::string& productId);

  // Once after each start. An entry that the store doesn't renew is gone after the fourth.
  static void InvalidateCachedPurchases();

 private:
  static void Migrate();
};

}  // namespace game::purchases
