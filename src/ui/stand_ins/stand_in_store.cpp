/*
 * Sells products by asking the player how the payment should go. A paid purchase is first saved as
 * an open transaction, then delivered with a receipt, and stays saved until Confirm removes it.
 * What is still open at the next start is delivered again, so a purchase isn't lost when the
 * client stops in between.
 */
#include "ui/stand_ins/stand_in_store.h"

#include <algorithm>
#include <chrono>
#include <nlohmann/json.hpp>

#include "meta/server/meta_server.h"
#include "platform/core/guid.h"
#include "platform/localisation/localisation.h"
#include "platform/storage/player_prefs.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/config/config.h"
#include "protomodel/shop/shop.proto.h"
#include "ui/stand_ins/stand_in_sheet.h"

namespace game {
namespace {

using nlohmann::json;

constexpr auto kKey = "StandInStoreTransactions";
// Counts within one run only: after a restart Begin delivers open transactions without this delay.
constexpr std::chrono::seconds kTimeToPayLater{20};

// The purchases that aren't confirmed yet: the products by their transactions.
json Transactions() { return json::parse(PlayerPrefs::GetString(kKey, "{}")); }

// A store doesn't forget what was paid, whatever becomes of the client.
bool Save(const json& transactions) {
  PlayerPrefs::SetString(kKey, transactions.dump());
  return PlayerPrefs::Save();
}

// Needs the transaction's id to be set. The inner objects are dumped to strings, so a reader has
// to parse the receipt, then "Payload", then "json".
std::string ReceiptFor(const StoreProduct& product) {
  const json order = {{"orderId", product.transactionId}, {"productId", product.id}};
  const json payload = {{"json", order.dump()}};
  return json{{"Store", "GooglePlay"}, {"TransactionID", product.transactionId}, {"Payload", payload.dump()}}.dump();
}

}  // namespace

void StandInStore::Initialize(std::vector<CatalogueEntry> catalogue) {
  for (const auto& entry : catalogue) {
    // Reads the config, which therefore has to be there before the store is initialized.
    const double price = MetaServer::Config()->products.Get(entry.id).OrEmpty().price;
    _products[entry.id] = {
        .id = entry.id, .storeId = entry.googlePlay, .price = price, .isoCurrencyCode = "USD", .isAvailable = true};
  }
  Begin().Forget();
}

Task<> StandInStore::Begin() {
  // Lets Initialize return before the event is raised, and the event comes before the first
  // delivery.
  co_await NextFrame();
  Initialized.Raise();
  // Kept in a variable because items() only refers to the object. Confirming a purchase meanwhile
  // changes the saved text, not this copy.
  const auto transactions = Transactions();
  for (const auto& [id, product] : transactions.items()) Deliver(id, false).Forget();
}

std::optional<StoreProduct> StandInStore::Find(const std::string& id) const {
  const auto found = _products.find(id);
  if (found == _products.end()) return std::nullopt;
  auto product = found->second;
  // The player may have changed the language.
  const auto name = "Products/" + id;
  // A product without a translation is shown by its id.
  product.description = HasTranslation(name) ? Translate(name) : id;
  product.priceText = TranslateWith("StandIns/PRICE", product.price);
  return product;
}

std::vector<std::string> StandInStore::OpenTransactions(const std::string& id) const {
  std::vector<std::string> open;
  const auto transactions = Transactions();
  for (const auto& [transactionId, product] : transactions.items())
    if (product == id) open.push_back(transactionId);
  return open;
}

Task<> StandInStore::Ask(std::string id) {
  // Throws for an id outside the catalogue, before any sheet is shown.
  auto product = Find(id).value();
  // The answers are 0 for cancelling, also by the close key, 1 for a declined card, 2 for paying
  // later and 3 for paying now.
  const auto answer = co_await StandInSheet::Show({Translate("StandIns/STORE"),
                                                   Format("{0}\n{1}", product.description, product.priceText),
                                                   {Translate("Common/CANCEL"), Translate("StandIns/BE_DECLINED"),
                                                    Translate("StandIns/PAY_LATER"), Translate("StandIns/PAY")}});
  if (answer.button == 0) co_return PurchaseFailed.Raise(product, StoreFailureReason::UserCancelled, "");
  if (answer.button == 1)
    co_return PurchaseFailed.Raise(product, StoreFailureReason::PaymentDeclined, "The card was declined");
  product.transactionId = NewGuid();
  const auto earlier = Transactions();
  auto transactions = earlier;
  transactions[product.transactionId] = id;
  if (!Save(transactions)) {  // The disk is full.
    // Puts the old text back, or the unpaid transaction would stay in the preferences and be
    // delivered later.
    Save(earlier);
    co_return PurchaseFailed.Raise(product, StoreFailureReason::Unknown, "The payment can't be noted, and isn't taken");
  }
  const bool isPaidLater = answer.button == 2;
  if (isPaidLater) Deferred.Raise(product);
  co_await Deliver(product.transactionId, isPaidLater);
}

Task<> StandInStore::Deliver(std::string transactionId, bool isPaidLater) {
  if (isPaidLater) co_await Delay(kTimeToPayLater);
  co_await NextFrame();
  // Read after the waits, since the purchase may have been confirmed meanwhile. Then it isn't
  // delivered again.
  const auto transactions = Transactions();
  const auto found = transactions.find(transactionId);
  if (found == transactions.end()) co_return;
  auto product = Find(found->get<std::string>());
  if (!product) co_return;  // not sold any more
  product->transactionId = transactionId;
  product->receipt = ReceiptFor(*product);
  Delivered.Raise(*product);
}

void StandInStore::Confirm(const StoreProduct& product) {
  auto transactions = Transactions();
  // Erasing an id that isn't there changes nothing, so a purchase can be confirmed twice.
  transactions.erase(product.transactionId);
  Save(transactions);
}

}  // namespace game
