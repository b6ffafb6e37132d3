// Records of payments, as stores and web shops write them. Members that a text lacks keep their defaults, and unknown
// members are passed over.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace game {

class Fields;

struct TransactionReceipt {
  enum class StoreType : std::uint8_t { Unknown, Google, Apple };

  std::string Store;
  std::string Payload;  // the store's own receipt

  static std::optional<TransactionReceipt> Read(std::string_view text);  // nullopt for a text that isn't one
  StoreType GetStoreType() const;
  std::string GetOrderId() const;  // empty unless the store's own receipt has one
  void Visit(Fields& fields);
};

// A payment in the first web shop, which sells bundles of items.
struct WebOrderTransaction {
  struct Promotion {
    float amountWithoutDiscount = 0;
    float amountWithDiscount = 0;
  };
  struct OrderItem {
    std::string sku;
    std::string type;
    std::string quantity;
    std::vector<Promotion> promotions;

    bool IsSale() const;
  };
  struct Payment {
    std::int64_t transactionId = 0;
    double amount = 0;  // of the payment method
    std::string currency;
  };
  struct Order {
    std::vector<OrderItem> items;
    std::string status;

    const OrderItem* GetBundleItem() const;
    std::vector<OrderItem> GetOrderItems() const;  // all but bundles
    bool IsBattlesPass() const;
  };

  // The first line is the payment and the second the order. A missing line is logged; one that isn't JSON raises a
  // FormatException.
  explicit WebOrderTransaction(std::string_view text);

  std::optional<Payment> payment;
  std::optional<Order> order;
};

// A payment in the second web shop, the game's hub.
struct GameHubTransaction {
  static constexpr std::string_view RewardPointsCurrency = "RP";

  struct HubItem {
    std::string Sku;
    std::string Currency;
    std::string PriceDecimal = "0";
    int Quantity = 0;
  };
  // All amounts are in US cents.
  struct OrderContext {
    double RevenueUsd = 0;
    double PaymentSystemFeeUsd = 0;
    double HubFeeUsd = 0;
    double TaxesUsd = 0;
  };

  explicit GameHubTransaction(std::string_view text);  // raises a FormatException when the text isn't JSON

  std::string TransactionId;
  std::string Trigger;
  std::string Reason;
  std::string Sku;
  std::vector<HubItem> Items;
  OrderContext Order;
};

}  // namespace game
