// Purchases, as screens know them: with the game's currencies and in the platform's store.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "framework/events/dispatcher.h"
#include "framework/state_machine/instruction.h"
#include "meta/server/operations/results.h"
#include "platform/core/cancellation.h"
#include "platform/core/event.h"

namespace game {

enum class CurrencyCheckResult : std::uint8_t { Enough, EnoughRefilled, RefillNotSupported, RefillCancelled };

constexpr bool CanPay(CurrencyCheckResult result) { return result <= CurrencyCheckResult::EnoughRefilled; }

class ICurrencyRefillService : public virtual Object {
 public:
  Event<protomodel::common::CurrencyId> RefillSuccess;

  // Asked before every action that costs currency. A player who has too little is offered an exchange or the bank,
  // which close when the purpose is cancelled (see ui/popups/premise.h).
  virtual Task<CurrencyCheckResult> CheckAndRefill(protomodel::common::CurrencyId currencyId, int amount,
                                                   bool openPreviousWindow, CancellationToken purpose = {}) = 0;
};

// Names what is bought: an item of the shop, or one part of an offer.
struct ItemData {
  std::string ItemId;
  std::string OfferId;  // empty unless an offer is bought

  std::string AsCachedId() const { return OfferId.empty() ? ItemId : OfferId + "|" + ItemId; }
  std::string SerializeToString() const { return AsCachedId(); }

  // Both read that text. They differ for one with more than two parts: the first ignores the others, and the second
  // takes the whole text for an item's id.
  static ItemData DeserializeFromString(std::string_view text);
  static ItemData FromCachedId(std::string_view text);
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

// The same for callers that can't wait. Prices come from IProductPrices.
class IIAPManager : public virtual Object {
 public:
  // May be called again after Pending and FailedToValidate, minutes or hours later: hold nothing that has an end, and
  // look whether your view still shows the same.
  using Handler = std::function<void(PurchaseResult result, InstructionPtr next)>;

  virtual void PurchaseItem(ItemData item, Handler handler) = 0;
  virtual void PurchaseProduct(ItemData item, std::string configProductId, Handler handler) = 0;
};

// Events of the purchase manager, on a bus of its own:
//
//   GlobalServices::Get<IapEventBus>()->Subscribe<IAPUpdatedEvent>(this, &PriceView::OnPricesChanged);
struct IIapEvent : IDispatchableEvent {};
using IapEventBus = Dispatcher<IIapEvent>;

struct IAPUpdatedEvent final : IIapEvent {  // the store's prices are there
  void Reset() override {}
};

struct PurchaseSuccessEvent final : IIapEvent {
  std::string ProductId;
  PurchaseSuccessEvent& Setup(std::string productId) {
    ProductId = std::move(productId);
    return *this;
  }
  void Reset() override { ProductId.clear(); }
};

struct AlternativeShopPurchaseSuccessEvent final : IIapEvent {
  std::string ItemId;
  std::string ProductId;
  AlternativeShopPurchaseSuccessEvent& Set(std::string itemId, std::string productId) {
    ItemId = std::move(itemId);
    ProductId = std::move(productId);
    return *this;
  }
  void Reset() override { Set("", ""); }
};

}  // namespace game
