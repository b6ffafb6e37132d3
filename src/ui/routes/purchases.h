// Paying, as screens know it: with the game's currencies and in the platform's store.
#pragma once

#include <cstdint>
#include <string>

#include "framework/state_machine/instruction.h"
#include "meta/server/operations/results.h"
#include "platform/core/event.h"

namespace game {

enum class CurrencyCheckResult : std::uint8_t { Enough, EnoughRefilled, RefillNotSupported, RefillCancelled };

constexpr bool CanPay(CurrencyCheckResult result) { return result <= CurrencyCheckResult::EnoughRefilled; }

class ICurrencyRefillService : public virtual Object {
 public:
  Event<protomodel::common::CurrencyId> RefillSuccess;

  // Asked before every action that costs currency. A player who has too little is offered an exchange or the bank.
  virtual Task<CurrencyCheckResult> CheckAndRefill(protomodel::common::CurrencyId currencyId, int amount,
                                                   bool openPreviousWindow) = 0;
};

// Names what is bought: an item of the shop, or one part of an offer.
struct ItemData {
  std::string ItemId;
  std::string OfferId;  // empty unless an offer is bought

  std::string AsCachedId() const { return OfferId.empty() ? ItemId : OfferId + "|" + ItemId; }
};

class IIAPPurchaser : public virtual Object {
 public:
  struct PurchaseResponse {
    PurchaseResult Result = PurchaseResult::Failed;
    InstructionPtr Instruction;  // where the calling state should go next; may be null
  };

  // Runs behind the waiting screen, and tells the player of a payment that has failed or is pending. A second purchase
  // during the first fails.
  virtual Task<PurchaseResponse> Purchase(ItemData itemData, std::string productId, CancellationToken token) = 0;
};

}  // namespace game
