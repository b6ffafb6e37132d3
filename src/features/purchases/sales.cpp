/*
 * Answers from the profile and the configuration at hand whether a thing can still be bought for
 * the product shown, and whether the player has it already. IsStillSold and IsOwned pick their
 * check by the purchase type that TypeOf finds, StaysOnSale hands back a check to be run again
 * later, and KnowToday fetches the profile when the day's goods are out of date. The answers hold
 * for the moment of the call, so they have to be asked for again after a wait.
 */
#include "features/purchases/sales.h"

#include "meta/items/item.h"
#include "meta/items/item_parser.h"
#include "meta/rules/battle_pass_ops.h"
#include "meta/rules/daily_offer_ops.h"
#include "meta/rules/lists.h"
#include "meta/server/meta_server.h"
#include "platform/core/text.h"
#include "protomodel/clock.h"
#include "protomodel/config/config.h"
#include "protomodel/events/in_game_event.h"
#include "protomodel/leagues/league.proto.h"
#include "protomodel/player/profile.h"
#include "protomodel/shop/i_offer_config.h"
#include "protomodel/shop/offer.h"
#include "protomodel/shop/shop.proto.h"
#include "ui/popups/await_answer.h"

namespace game::purchases {
namespace {

using protomodel::config::PurchaseType;

// What the configuration finds no type for counts as a plain item of the shop.
PurchaseType TypeOf(const ItemData& item, const std::string& productId) {
  return MetaServer::Config()->FindPurchaseTypeByItemId(item.ItemId, productId).value_or(PurchaseType::Item);
}

const protomodel::events::InGameEvent* FindEventOf(const ItemData& item, const protomodel::player::Profile& profile) {
  // The item's id is the event's id with a prefix, which is taken off before the search.
  return FindById(Replaced(item.ItemId, EventPassItem::Prefix, ""), profile.eventsCollection.OrEmpty().activeEvents);
}

std::string FundOf(const ItemData& item) { return Replaced(item.ItemId, GrowthFundItem::GrowthFundPrefix, ""); }

bool IsSoldOut(const protomodel::shop::IOfferConfig& offer) {
  // With a quantity of 3, two bought leave one and three end the offer; a repeatable one doesn't
  // run out.
  return !offer.Repeatable() && MetaServer::Profile()->purchasedOfferAmountById.Get(offer.Id()) >= offer.Quantity();
}

// What the player is sold today under the id. Null if it isn't one of the things that change each day.
const protomodel::shop::Item* FindOfDay(std::string_view id, const protomodel::player::Profile& profile) {
  // Points into the given profile, so the caller has to keep that alive.
  const auto* const offer = FindById(id, profile.dailyOffers.OrEmpty().items);
  return offer ? offer : FindById(id, profile.dailyLootboxes.OrEmpty().items);
}

}  // namespace

bool IsStillOffered(const std::string& offerId) {
  const auto config = MetaServer::Config();
  const auto offer = MetaServer::Profile()->GetOffer(offerId);
  const auto offerConfig = config->GetOfferConfig(offerId);
  // A release may have lowered its quantity to what the player has bought, or taken its only card out of the game.
  return offer && !offer->HasEnded(protomodel::SynchronizedNow()) && offerConfig && !IsSoldOut(*offerConfig) &&
         (offer->reward.empty() || !ItemParser::Parse(offer->reward, *config).empty());
}

bool IsStillOffered(const protomodel::shop::Offer& shown) {
  if (!IsStillOffered(std::string(shown.id))) return false;
  const auto offer = MetaServer::Profile()->GetOffer(shown.id);
  return offer->reward == shown.reward && offer->productId == shown.productId;
}

bool IsStillSold(const ItemData& item, const std::string& productId) {
  const auto config = MetaServer::Config();
  const auto profile = MetaServer::Profile();
  // A release may have brought another product for it. The backend would refuse a payment for the former one.
  const auto costs = [&](const auto&... products) { return ((std::string_view(products) == productId) || ...); };
  switch (TypeOf(item, productId)) {
    // An item gone from the configuration has an empty product, which doesn't match a product that
    // was named.
    case PurchaseType::Item: return costs(config->shopItems.Get(item.ItemId).OrEmpty().productId);
    case PurchaseType::Offer:
      // Has to come first: it is false without an offer, and the next line reads the offer's
      // product.
      return IsStillOffered(item.OfferId) &&
             costs(profile->GetOffer(item.OfferId)->productId, config->subOffers.Get(item.ItemId).OrEmpty().productId);
    case PurchaseType::BattlePass: {
      // Any of the season's three products will do, but the season has to be the player's present
      // one.
      const auto& season = config->battlePasses.Get(item.ItemId).OrEmpty();
      return profile->battlePass.OrEmpty().id == item.ItemId && BattlePassOps::IsActive(*config, item.ItemId) &&
             costs(season.productId, season.advProductId, season.superbProductId);
    }
    case PurchaseType::EventPass: {
      const auto* const event = FindEventOf(item, *profile);
      return event && event->IsActive() && costs(config->sprintEvents.Get(event->id).OrEmpty().productId);
    }
    case PurchaseType::GrowthFund:
      return costs(item.ItemId == GrowthFundItem::GrowthFundId
                       ? config->growthFund.OrEmpty().productId
                       : config->growthFunds.Get(FundOf(item)).OrEmpty().productId);
    default: return true;
  }
}

std::function<bool()> StaysOnSale(std::shared_ptr<const protomodel::shop::Item> shown) {
  // The kind is settled now: a day's item that is gone later counts as ended and isn't looked for
  // in the shop.
  if (!FindOfDay(shown->id, *MetaServer::Profile()))
    return [shown = std::move(shown)] {
      const auto sold = MetaServer::Config()->GetShopItem(shown->id);
      return sold && *sold == *shown;
    };
  // The end is taken when the check is made, so the same item offered again after the refresh
  // doesn't pass.
  return [shown = std::move(shown), end = DailyOfferOps::GetNextRefreshTime(*MetaServer::Config())] {
    const auto profile = MetaServer::Profile();
    const auto* const sold = FindOfDay(shown->id, *profile);
    return protomodel::SynchronizedNow() < end && sold && *sold == *shown;
  };
}

Task<bool> KnowToday() {
  const auto config = MetaServer::Config();
  // Without settings for daily offers, or with today's already known, no request is made.
  if (!config->dailyOffersSettings || !DailyOfferOps::NeedToRefresh(*MetaServer::Profile(), *config)) co_return true;
  co_return HasWorked(co_await AwaitAnswer(&MetaServer::GetProfile));
}

bool IsOwned(const ItemData& item, const std::string& productId) {
  const auto profile = MetaServer::Profile();
  const bool hasPass = profile->battlePass.OrEmpty().purchased;
  switch (TypeOf(item, productId)) {
    case PurchaseType::Offer: {
      const auto offer = MetaServer::Config()->GetOfferConfig(item.OfferId);
      if (!offer) return false;
      // An offer that is shown as a battle pass is owned with the pass, whatever its own count
      // says.
      if (offer->Visualization() == protomodel::shop::OfferVisualization::BattlePass) return hasPass;
      return IsSoldOut(*offer);
    }
    case PurchaseType::BattlePass: return hasPass;
    case PurchaseType::EventPass: {
      const auto* const event = FindEventOf(item, *profile);
      return event && event->isPremium;
    }
    case PurchaseType::GrowthFund:
      return item.ItemId == GrowthFundItem::GrowthFundId ? profile->leagues.OrEmpty().growthFund.OrEmpty().activated
                                                         : profile->growthFunds.Get(FundOf(item)).OrEmpty().isPremium;
    // Things of other types don't count as owned, so they can be bought again.
    default: return false;
  }
}

}  // namespace game::purchases
