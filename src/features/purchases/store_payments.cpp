#include "features/purchases/store_payments.h"

#include <algorithm>
#include <functional>
#include <map>
#include <ranges>

#include "features/purchases/pending_purchases.h"
#include "meta/server/meta_server.h"
#include "platform/core/json.h"
#include "platform/core/text.h"
#include "platform/storage/player_keys.h"
#include "platform/storage/player_prefs.h"
#include "protomodel/battlepass/battlePass.proto.h"
#include "protomodel/player/profile.h"

namespace game::purchases {
namespace {

constexpr std::string_view kBattlePassProduct = "iap_video_bp_premium";

struct Payment {
  std::string playerId;  // empty while nobody here is known to have paid
  ItemData item;         // empty once the backend has refused the payment

  void Visit(Fields& fields) {
    fields("playerId", playerId);
    fields("itemId", item.ItemId);
    fields("offerId", item.OfferId);
  }
};

// Those of a product by their transactions. One that is expected has none yet.
using Payments = std::map<std::string, Payment>;

std::string PaymentsKey(const std::string& productId) { return "StorePayments:" + productId; }

Payments PaymentsFor(const std::string& productId) {
  return FromJson<Payments>(PlayerPrefs::GetString(PaymentsKey(productId), "{}"));
}

void Change(const std::string& productId, const std::function<void(Payments&)>& change) {
  auto payments = PaymentsFor(productId);
  change(payments);
  PlayerPrefs::SetString(PaymentsKey(productId), ToJson(payments));
  PlayerPrefs::Save();
}

// What is bought with this product is the pass of the season that runs when the store delivers the payment.
bool IsForPass(const std::string& productId) { return EqualIgnoringCase(productId, kBattlePassProduct); }
ItemData PresentPass() { return {MetaServer::Profile()->battlePass.OrEmpty().id}; }

// What a payment is for that comes from another device or an earlier version.
ItemData FindNote(const std::string& productId, const std::string& transactionId) {
  // Earlier versions have marked by player what was refused, and what others had paid.
  if (PlayerPrefs::HasKey(KeyOfPlayer("FormerPurchase:" + transactionId))) return {};
  return IsForPass(productId) ? PresentPass() : ProductCacheHelper::GetCachedItem(productId);
}

}  // namespace

void StorePayments::Expect(const std::string& productId, const ItemData& item) {
  Change(productId, [&](Payments& payments) { payments[""] = {MetaServer::Profile()->Id(), item}; });
}

void StorePayments::CallOff(const std::string& productId) {
  Change(productId, [](Payments& payments) { payments.erase(""); });
}

bool StorePayments::IsExpected(const std::string& productId) { return PaymentsFor(productId).contains(""); }

ItemData StorePayments::Claim(const std::string& productId, const std::string& transactionId,
                              const std::vector<std::string>& open, bool isAnswer) {
  const std::string player = MetaServer::Profile()->Id();
  const auto isHis = [&](const Payment& one) { return one.playerId == player && !one.item.ItemId.empty(); };
  ItemData item;
  Change(productId, [&](Payments& payments) {
    // The store forgets what it has been told to be done, and what was never paid.
    std::erase_if(payments, [&](const auto& entry) {
      return !entry.first.empty() && entry.first != transactionId && std::ranges::count(open, entry.first) == 0;
    });
    const bool isNew = !payments.contains(transactionId);
    auto& payment = payments[transactionId];
    if (payments.contains("") && (isNew || (isAnswer && payment.item.ItemId.empty()))) {
      payment = payments.extract("").mapped();
    } else if (payment.playerId.empty() && std::ranges::none_of(std::views::values(payments), isHis)) {
      // His note of the product isn't for a payment of this device.
      payment.item = FindNote(productId, transactionId);
      if (!payment.item.ItemId.empty()) payment.playerId = player;
    }
    if (isHis(payment)) item = IsForPass(productId) ? PresentPass() : payment.item;
  });
  return item;
}

void StorePayments::Refuse(const std::string& productId, const std::string& transactionId) {
  Change(productId, [&](Payments& payments) { payments[transactionId].item = {}; });
}

}  // namespace game::purchases
