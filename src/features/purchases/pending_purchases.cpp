/*
 * Notes in the profile which item a product is being bought for, and prefers a note kept on the
 * device when reading. CacheItemAsync writes the note, has SaveForCertain save and fetch the
 * profile until the backend's copy agrees, and takes the note back if that fails. At a start,
 * InvalidateCachedPurchases moves old offer notes over and then counts the lifetimes down, while
 * UpdateLifetime sets them back to the full count. The notes belong to whoever is logged in, so
 * the player has to be checked again after a wait.
 */
#include "features/purchases/pending_purchases.h"

#include <chrono>
#include <vector>

#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "net/calls/match_calls.h"
#include "net/service/service_manager.h"
#include "platform/storage/player_keys.h"
#include "platform/storage/player_prefs.h"
#include "platform/tasks/combine.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/clock.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "protomodel/shop/offer.h"
#include "protomodel/shop/offer_config.h"

namespace game::purchases {
namespace {

using protomodel::player::ClientInfo;
using protomodel::player::PendingPurchaseData;

constexpr int kStarts = 3;
constexpr std::chrono::seconds kLongestSave{15};

const LoggerOf<ProductCacheHelper> s_log;

const ClientInfo& Info() { return MetaServer::Profile()->clientInfo.OrEmpty(); }

// Earlier versions have also kept the entry on the device.
std::string KeyOnDevice(const std::string& productId) { return KeyOfPlayer("PendingPurchase:" + productId); }

void Write(const std::string& productId, const ItemData& item) {
  PendingPurchaseData entry;
  entry.itemId = item.SerializeToString();
  entry.created = protomodel::SynchronizedNow() / 1000;
  entry.lifetime = kStarts;
  MetaServer::ModifyClientInfo([&](ClientInfo& info) { info.pendingPurchasesByProductId.Set(productId, entry); });
}

// A wait for a save ends without an answer too, so the backend is asked what it has.
Task<> SaveForCertain(std::string productId) {
  // Also ends once the note is removed, as CacheItemAsync does after a timeout.
  while (ProductCacheHelper::IsProductIdCached(productId)) {
    co_await MetaServer::ModifyClientInfoAsync(nullptr, {});
    // The local profile already holds the change, so it takes a fetched one to show what has been
    // saved.
    const auto request = calls::GetProfile.Request(calls::GetProfile.Message());
    const auto response = (co_await MetaServer::Instance()->Server()->Send(request, 0)).response;
    if (!response) continue;
    const auto& profile = std::static_pointer_cast<rpc::ProfileResponse>(response)->profile.OrEmpty();
    const auto& saved = profile.clientInfo.OrEmpty().pendingPurchasesByProductId.Get(productId).OrEmpty();
    // An entry that the backend lacks reads as an empty itemId, which differs from the noted one
    // and starts another round.
    if (saved.itemId != Info().pendingPurchasesByProductId.Get(productId).OrEmpty().itemId) continue;
    // Calls are answered before a login has brought what is new. The goods may be there by now, or be sold out.
    co_await WaitUntil([] { return !MetaServer::Instance()->Services()->IsDisconnected(); });
    co_return;
  }
}

void RemoveEntry(const std::string& productId) {
  MetaServer::ModifyClientInfo([&](ClientInfo& info) { info.pendingPurchasesByProductId.Remove(productId); });
  s_log.Information("RemoveFromCache ({0})", productId);
}

// Older versions have noted the bare part of an offer.
ItemData WithOffer(const std::string& itemId) {
  // The first match wins: for "a", an active offer "b" whose SubOfferId is "a" gives {"a", "b"}.
  // Without a match the item is noted without an offer.
  for (const auto& offer : MetaServer::Profile()->offersCollection.OrEmpty().activeOffers) {
    const auto config = MetaServer::Config()->TryGetOfferConfig(offer->id);
    if (offer->id == itemId || (config && config->SubOfferId() == itemId)) return {itemId, offer->id};
  }
  return {itemId};
}

}  // namespace

bool ProductCacheHelper::IsProductIdCached(const std::string& productId) {
  return PlayerPrefs::HasKey(KeyOnDevice(productId)) || Info().pendingPurchasesByProductId.Find(productId);
}

ItemData ProductCacheHelper::GetCachedItem(const std::string& productId) {
  const std::string ofAccount = Info().pendingPurchasesByProductId.Get(productId).OrEmpty().itemId;
  // The account's entry serves as the default, so a note on the device wins.
  return ItemData::DeserializeFromString(PlayerPrefs::GetString(KeyOnDevice(productId), ofAccount));
}

// Takes its arguments by value, because the coroutine goes on after the caller's strings may be
// gone.
Task<ProductCacheHelper::Caching> ProductCacheHelper::CacheItemAsync(std::string productId, ItemData item) {
  if (IsProductIdCached(productId)) co_return Caching::AlreadyCached;
  const std::string player = MetaServer::Profile()->Id();
  Write(productId, item);
  const auto saving = WithTimeout(SaveForCertain(productId), kLongestSave);
  co_await saving.Ended();
  const bool hasFailed = saving.Error() != nullptr;  // A failure that nobody looks at is reported as a fault.
  // Has to come before the removal, which would otherwise work on the notes of the player who is
  // logged in now.
  if (MetaServer::Profile()->Id() != player) co_return Caching::NotSaved;  // Another one has logged in.
  if (hasFailed) {
    // If the note stayed, the next try would end with AlreadyCached.
    RemoveFromCache(productId);
    co_return Caching::NotSaved;
  }
  s_log.Information("CacheItemId ({0}, {1})", productId, item.SerializeToString());
  co_return Caching::Cached;
}

void ProductCacheHelper::UpdateLifetime(const std::string& productId) {
  if (!Info().pendingPurchasesByProductId.Find(productId)) return;
  MetaServer::ModifyClientInfo(
      [&](ClientInfo& info) { info.pendingPurchasesByProductId[productId].Set().lifetime = kStarts; });
}

void ProductCacheHelper::RemoveFromCache(const std::string& productId) {
  if (!IsProductIdCached(productId)) return;
  PlayerPrefs::DeleteKey(KeyOnDevice(productId));
  RemoveEntry(productId);
}

void ProductCacheHelper::Migrate() {
  if (Info().pendingOfferPurchasesByProductId.empty()) return;
  // An entry that the product already has is kept.
  for (const auto& [productId, itemId] : Info().pendingOfferPurchasesByProductId)
    if (!IsProductIdCached(productId)) Write(productId, WithOffer(itemId));
  MetaServer::ModifyClientInfo([](ClientInfo& info) { info.pendingOfferPurchasesByProductId = {}; });
}

void ProductCacheHelper::InvalidateCachedPurchases() {
  Migrate();
  if (Info().pendingPurchasesByProductId.empty()) return;
  std::vector<std::string> over;
  // Looks before counting down: an entry written with 3 goes to 2, 1 and 0 in three starts, and
  // the fourth finds 0 and removes it.
  for (const auto& [productId, entry] : Info().pendingPurchasesByProductId)
    if (entry->lifetime < 1) over.push_back(productId);
  MetaServer::ModifyClientInfo([](ClientInfo& info) {
    for (auto& [productId, entry] : info.pendingPurchasesByProductId) --entry.Set().lifetime;
  });
  for (const auto& productId : over) RemoveEntry(productId);
}

}  // namespace game::purchases
