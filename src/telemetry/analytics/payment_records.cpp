/*
 * Parses the payment texts of stores and web shops into plain records and answers questions about
 * them. Reading goes through At, TextAt and NumberAt, which turn a missing member into null, an
 * empty text or zero, so incomplete JSON still yields a record. Text that isn't JSON raises a
 * FormatException from the two web shop constructors, while TransactionReceipt catches it and
 * returns an empty result.
 */
#include "telemetry/analytics/payment_records.h"

#include <algorithm>
#include <charconv>
#include <nlohmann/json.hpp>
#include <sstream>

#include "framework/logging/log_manager.h"
#include "platform/core/json.h"
#include "platform/core/json_document.h"
#include "platform/core/text.h"

namespace game {
namespace {

using Json = nlohmann::ordered_json;

constexpr std::string_view kBundleType = "bundle";

const LoggerOf<WebOrderTransaction> s_log;

// The member at a path like "/order/status"; null when there is none.
const Json& At(const Json& json, const char* path) {
  // Static, because At returns a reference that must outlive the call. Looping over a null value
  // runs zero times, so callers can iterate over a missing array without a check.
  static const Json s_null;
  const Json::json_pointer pointer(path);
  return json.contains(pointer) ? json[pointer] : s_null;
}

// The shops write some numbers as texts and some texts as numbers.
std::string TextAt(const Json& json, const char* path) {
  const auto& value = At(json, path);
  // A number 12 becomes "12". Booleans, objects, arrays and null become an empty text.
  return value.is_string() ? value.get<std::string>() : value.is_number() ? value.dump() : "";
}

// Goes through TextAt, so 4.99 and "4.99" give the same number. When the text doesn't start with a
// number, from_chars leaves the zero in place.
double NumberAt(const Json& json, const char* path) {
  const auto text = TextAt(json, path);
  double number = 0;
  std::from_chars(text.data(), text.data() + text.size(), number);
  return number;
}

// The status is nested under "order", while the items are a list at the top level of the same
// JSON.
WebOrderTransaction::Order ReadOrder(const Json& json) {
  WebOrderTransaction::Order order{.status = TextAt(json, "/order/status")};
  for (const auto& item : At(json, "/items")) {
    // Filled by position, so the order must match the members of OrderItem. The promotions start
    // empty and are added to this last item below.
    order.items.push_back({TextAt(item, "/sku"), TextAt(item, "/type"), TextAt(item, "/quantity")});
    for (const auto& promotion : At(item, "/promotions"))
      order.items.back().promotions.push_back({static_cast<float>(NumberAt(promotion, "/amount_without_discount")),
                                               static_cast<float>(NumberAt(promotion, "/amount_with_discount"))});
  }
  return order;
}

}  // namespace

std::optional<TransactionReceipt> TransactionReceipt::Read(std::string_view text) {
  try {
    return FromJson<TransactionReceipt>(text);
  } catch (const FormatException&) {
    return std::nullopt;
  }
}

TransactionReceipt::StoreType TransactionReceipt::GetStoreType() const {
  // The match is exact and case-sensitive; another name, or none, gives Unknown.
  return Store == "GooglePlay" ? StoreType::Google : Store == "AppleAppStore" ? StoreType::Apple : StoreType::Unknown;
}

std::string TransactionReceipt::GetOrderId() const {
  if (GetStoreType() != StoreType::Google) return "";
  try {
    // The payload is JSON whose "json" member is a text that holds JSON again, hence the two
    // parses. The payload {"json": "{\"orderId\": \"A1\"}"} gives A1.
    return TextAt(ParseJson(TextAt(ParseJson(Payload), "/json")), "/orderId");
  } catch (const FormatException&) {
    return "";
  }
}

void TransactionReceipt::Visit(Fields& fields) {
  fields("Store", Store);
  fields("Payload", Payload);
}

// One reduced promotion is enough: 10 down to 8 is a sale, 10 to 10 isn't, and an item without
// promotions never is.
bool WebOrderTransaction::OrderItem::IsSale() const {
  return std::ranges::any_of(promotions,
                             [](const auto& it) { return it.amountWithDiscount < it.amountWithoutDiscount; });
}

// Returns the first bundle as a pointer into items, valid only while the order lives and items
// isn't changed. Null when there is no bundle, which is also logged.
const WebOrderTransaction::OrderItem* WebOrderTransaction::Order::GetBundleItem() const {
  if (const auto found = std::ranges::find(items, kBundleType, &OrderItem::type); found != items.end()) return &*found;
  if (items.empty())
    s_log.Error("Web shop items is null");
  else
    s_log.Error("Web shop items has no bundle type items. All items should be configured as bundles. sku:{0}",
                items[0].sku);
  return nullptr;
}

std::vector<WebOrderTransaction::OrderItem> WebOrderTransaction::Order::GetOrderItems() const {
  // Works on a copy, so the order keeps its bundles and items[0] is still there for the log.
  auto others = items;
  std::erase_if(others, [](const OrderItem& item) { return item.type == kBundleType; });
  if (items.empty())
    s_log.Error("Web shop items is null");
  else if (others.empty())
    s_log.Error("Web shop items has no not bundle type. Check configuration of the web shop. sku:{0}", items[0].sku);
  return others;
}

// Looks for both words anywhere in the lowercased sku of the first bundle, so "Pass_Premium_1"
// counts. An order without a bundle gives false and leaves the error that GetBundleItem logs.
bool WebOrderTransaction::Order::IsBattlesPass() const {
  const auto* const bundle = GetBundleItem();
  const auto sku = bundle ? ToLower(bundle->sku) : "";
  return sku.find("premium") != std::string::npos && sku.find("pass") != std::string::npos;
}

WebOrderTransaction::WebOrderTransaction(std::string_view text) {
  std::istringstream lines{std::string(text)};
  std::string paymentLine, orderLine;
  // A line that isn't there leaves its string empty, which the checks below treat like a blank
  // one. Each half is read on its own, so an order is still filled when the payment is missing.
  std::getline(lines, paymentLine);
  std::getline(lines, orderLine);
  if (paymentLine.empty()) {
    s_log.Error("Payment value of transaction is null or empty");
  } else {
    const auto json = ParseJson(paymentLine);
    // The id may be a number or a text in the JSON; atoll makes an empty text 0.
    payment = {std::atoll(TextAt(json, "/transaction/id").c_str()),
               NumberAt(json, "/payment_details/payment_method_sum/amount"),
               TextAt(json, "/payment_details/payment_method_sum/currency")};
  }
  if (orderLine.empty())
    s_log.Error("Order value of transaction is null or empty");
  else
    order = ReadOrder(ParseJson(orderLine));
}

GameHubTransaction::GameHubTransaction(std::string_view text) {
  const auto json = ParseJson(text);
  TransactionId = TextAt(json, "/transaction_id");
  Trigger = TextAt(json, "/trigger");
  Reason = TextAt(json, "/event_data/reason");
  Sku = TextAt(json, "/event_data/sku");
  for (const auto& item : At(json, "/event_data/items")) {
    // Stays a text, so its decimals aren't rounded; a missing price becomes "0".
    const auto price = TextAt(item, "/price_decimal");
    Items.push_back({TextAt(item, "/sku"), TextAt(item, "/currency"), price.empty() ? "0" : price,
                     std::atoi(TextAt(item, "/quantity").c_str())});
  }
  // Refers into json, or to the shared null when there is no order; in that case the four amounts
  // are zero.
  const auto& order = At(json, "/context/order");
  // Filled by position: revenue, payment system fee, hub fee, taxes. Reordering the members of
  // OrderContext would silently swap amounts.
  Order = {NumberAt(order, "/revenue_usd"), NumberAt(order, "/fees/payment_system_fee_usd"),
           NumberAt(order, "/fees/aghanim_fee_usd"), NumberAt(order, "/fees/taxes_usd")};
}

}  // namespace game
