// The port of the device's store, where players pay with money. All answers come on the main thread, in a later frame.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "platform/core/event.h"
#include "platform/core/object.h"

namespace game {

class ContainerBuilder;

struct StoreProduct {
  std::string id;         // in the game's catalogue
  std::string storeId;    // what the store calls it
  std::string priceText;  // as the store writes it for this player
  double price = 0;
  std::string isoCurrencyCode;
  std::string description;
  bool isAvailable = false;
  // Neither belongs in a log.
  std::string transactionId;  // empty unless the product has been bought, or is to be paid later
  std::string receipt;        // JSON with the members Store and Payload; empty until it is paid
};

enum class StoreFailureReason : std::uint8_t {
  PurchasingUnavailable,
  ExistingPurchasePending,
  ProductUnavailable,
  SignatureInvalid,
  UserCancelled,
  PaymentDeclined,
  DuplicateTransaction,
  Unknown,
};

class IInAppStore : public virtual Object {
 public:
  struct CatalogueEntry {
    std::string id;
    std::string googlePlay;
    std::string appStore;
  };

  Event<> Initialized;
  Event<const std::string&, const std::string&> InitializationFailed;  // the reason and a message
  // A paid purchase. It comes again after every initialisation until it is confirmed.
  Event<const StoreProduct&> Delivered;
  Event<const StoreProduct&> Deferred;  // the player will pay later, or never
  Event<const StoreProduct&, StoreFailureReason, const std::string&> PurchaseFailed;

  virtual void Initialize(std::vector<CatalogueEntry> catalogue) = 0;
  virtual std::optional<StoreProduct> Find(const std::string& id) const = 0;
  // Those of the product that are neither confirmed nor called off, also when they are to be paid later.
  virtual std::vector<std::string> OpenTransactions(const std::string& id) const = 0;
  virtual void Buy(const std::string& id) = 0;  // ends with one of the last three events
  virtual void Confirm(const StoreProduct& product) = 0;
};

// For devices without one: its initialisation fails.
void RegisterNoStore(ContainerBuilder& builder);

}  // namespace game
