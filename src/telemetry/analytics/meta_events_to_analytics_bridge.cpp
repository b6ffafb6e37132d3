/*
 * Listens to server events and passes them on to ZellAnalytics as item gains, item spending and
 * engagement milestones. Subscribe must run before the three handlers can be called.
 * ProcessSuccessPurchase is static and stands apart from them: its caller hands it a money
 * purchase, and it reports the battle pass tier bought. No state is kept here; the profile and the
 * config are read from MetaServer on each call.
 */
#include "telemetry/analytics/meta_events_to_analytics_bridge.h"

#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "protomodel/battlepass/battlePass.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "protomodel/shop/shop.proto.h"
#include "telemetry/analytics/zell_analytics.h"

namespace game {
namespace {

const LoggerOf<MetaEventsToAnalyticsBridge> s_log;

// Compares the product with the three paid tiers of the pass that the profile names, so a product
// of another pass matches none and ends in the log.
void ProcessBattlePassEngagement(const std::string& productId) {
  const auto passId = MetaServer::Profile()->battlePass.OrEmpty().id;
  const auto pass = MetaServer::Config()->battlePasses.Get(passId).Hold();
  if (!pass) return s_log.Error("Failed Get battlePass config by battlepass id in profile: {0}", passId);
  if (pass->productId == productId)
    ZellAnalytics::SendEngagementEventOnce(EngagementEvents::BPassPremium);
  else if (pass->advProductId == productId)
    ZellAnalytics::SendEngagementEventOnce(EngagementEvents::BPassPremiumPlus);
  else if (pass->superbProductId == productId)
    ZellAnalytics::SendEngagementEventOnce(EngagementEvents::BPassElite);
  else
    s_log.Error("Failed to fetch product id and : {0}", passId);
}

}  // namespace

void MetaEventsToAnalyticsBridge::Subscribe() {
  MetaServer::Subscribe<ItemGainedEvent>(this, &MetaEventsToAnalyticsBridge::OnItemGained);
  MetaServer::Subscribe<ItemPurchaseEvent>(this, &MetaEventsToAnalyticsBridge::OnPurchased);
  MetaServer::Subscribe<RatingReceivedEvent>(this, &MetaEventsToAnalyticsBridge::OnRatingReceived);
}

void MetaEventsToAnalyticsBridge::ProcessSuccessPurchase(const std::string& itemId, const std::string& productId) {
  const auto type = MetaServer::Config()->FindPurchaseTypeByItemId(itemId, productId);
  if (!type) return s_log.Error("Failed FindPurchaseTypeByItemId by ItemId: {0} ProductId {1}", itemId, productId);
  // Other purchase types are known but have no engagement event here.
  if (type == protomodel::config::PurchaseType::BattlePass) ProcessBattlePassEngagement(productId);
}

void MetaEventsToAnalyticsBridge::OnItemGained(const ItemGainedEvent& event) {
  ZellAnalytics::ItemGain(event);
  for (const auto& item : event.gainedItems)
    if (item->As<SubscriptionDay>())
      ZellAnalytics::SendEngagementEventOnce(EngagementEvents::GetSubscription(item->Amount));
}

void MetaEventsToAnalyticsBridge::OnPurchased(const ItemPurchaseEvent& event) {
  const auto& item = event.purchased;
  // An event without an item is dropped here, before the item is dereferenced below.
  if (!item) return;
  // The price is per unit, so 3 purchases at 50 are reported as 150 spent.
  ZellAnalytics::ItemSpent(
      {ToString(item->priceCurrency), item->priceAmount * event.purchasedAmount, ItemSpendItemType::currency}, *item,
      event.dailyOffer);
}

// Only the highest milestone that the gain has crossed is reported.
void MetaEventsToAnalyticsBridge::OnRatingReceived(const RatingReceivedEvent& event) {
  const auto profile = MetaServer::Profile();
  const int total = profile ? profile->RatingTotalCurrent() : 0;
  // Takes the profile's total as already including the gain.
  const int before = total - event.amount;
  // Integer division counts whole steps: from 195 to 205 the hundreds go from 1 to 2, so 200 is
  // reported. From 28 to 34 no hundred is crossed, but the tens go from 2 to 3, which gives 30.
  for (const int step : {100, 10})
    if (before / step < total / step)
      return ZellAnalytics::EngagementEvent(EngagementEvents::GetReachRatingOverall(total / step * step));
}

}  // namespace game
