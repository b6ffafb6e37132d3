/*
 * Answers questions about the loaded configuration, mostly by lookups and linear searches in its
 * sections. Availability is the one stateful part: RefreshItemsAvailabilityCache copies the
 * entries that are available now into _available, and the GetAvailable getters, the card checks
 * and the skin buff read from there, so they find nothing until a refresh has run. The other
 * queries read the configured sections directly. Searches by rating rely on leagues, rewards and
 * tiers being listed in ascending order.
 */
#include "protomodel/config/config.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "framework/logging/log_manager.h"
#include "framework/time/time_service.h"
#include "platform/core/text.h"
#include "protomodel/battlepass/battlePass.proto.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/clock.h"
#include "protomodel/config/availability.h"
#include "protomodel/customization/customization.proto.h"
#include "protomodel/growthfund/growthfund.proto.h"
#include "protomodel/leagues/league.proto.h"
#include "protomodel/matchmaking/matchmaking.proto.h"
#include "protomodel/player/profile.h"
#include "protomodel/progress/progress.proto.h"
#include "protomodel/requests/requests.proto.h"
#include "protomodel/shop/dynamic_offer_config.h"
#include "protomodel/shop/offer_config.h"
#include "protomodel/shop/shop.proto.h"
#include "protomodel/unitskin/unitSkin.proto.h"

namespace protomodel::config {
namespace {

const game::LoggerOf<Config> s_log;

bool Contains(const std::vector<String>& texts, std::string_view text) {
  return std::ranges::find(texts, text) != texts.end();
}

// The position of the first match, else of the last entry.
template <class Entries, class Matches>
int IndexOf(const Entries& entries, Matches matches) {
  // The cast comes before the subtraction, so an empty list gives -1 instead of wrapping around.
  // Without a match the search stops at size(), and min pulls that back: with 2 entries, min(2, 1)
  // = 1; with none, min(0, -1) = -1.
  const auto last = static_cast<int>(entries.size()) - 1;
  return std::min(static_cast<int>(std::distance(entries.begin(), std::ranges::find_if(entries, matches))), last);
}

template <class T>
void TryRefreshAvailabilityCache(const Map<std::string, Part<T>>& all, AvailableItems::Section<T>& available) {
  // An empty source leaves both the entries and the time stamp as they are, so the next call tries
  // again without waiting a minute.
  if (all.empty()) {
    s_log.Warning("{0} original collection is empty, skipped.", "TryRefreshAvailabilityCache");
    return;
  }
  const auto now = SynchronizedNow();
  // Each section keeps its own stamp. After a refresh at 1,000,000 ms, a call at 1,059,999 is
  // skipped and one at 1,060,000 rebuilds the section.
  if (now < available.refreshed + kMinute) return;
  available.refreshed = now;
  available.entries.Clear();
  for (const auto& [id, entry] : all)
    if (IsAvailable(*entry)) available.entries.Set(id, entry.Hold());
}

}  // namespace

bool Config::IsFeatureEnabled(std::string_view featureId) const {
  return featureFlags.Get(featureId).OrEmpty().isEnabled;
}

// The reference is to the cache itself: a later refresh changes what the caller sees through it,
// and it must not outlive this configuration.
const Map<std::string, Part<cards::GeneralCardConfig>>& Config::GetAvailableGeneralCards() const {
  return _available.generals.entries;
}

const Map<std::string, Part<customization::AvatarFrameConfig>>& Config::GetAvailableProfileFrames() const {
  return _available.profileFrames.entries;
}

const Map<std::string, Part<customization::AvatarConfig>>& Config::GetAvailableAvatars() const {
  return _available.avatars.entries;
}

const Map<std::string, Part<unitSkin::UnitSkinConfig>>& Config::GetAvailableUnitsSkins() const {
  return _available.unitsSkins.entries;
}

void Config::RefreshItemsAvailabilityCache() {
  // Each pair in the text reads available:configured. The sizes are taken when the lambda is
  // called, so the same code reports the state before and after the refresh.
  const auto log = [&](std::string_view text, std::int64_t refreshed) {
    s_log.Information(text, "RefreshItemsAvailabilityCache", game::ToString(game::FromEpochMilli(refreshed)),
                      _available.cards.entries.size(), cards.size(), _available.generals.entries.size(),
                      generalCards.size(), _available.profileFrames.entries.size(), profileFrames.size(),
                      _available.avatars.entries.size(), profileAvatars.size(), _available.unitsSkins.entries.size(),
                      unitSkins.size());
  };
  log("{0} before refresh. Last refresh {1} Cards={2}:{3} General={4}:{5} Frames={6}:{7} Avatars={8}:{9} "
      "Skins={10}:{11}",
      _available.cards.refreshed);
  TryRefreshAvailabilityCache(cards, _available.cards);
  TryRefreshAvailabilityCache(generalCards, _available.generals);
  TryRefreshAvailabilityCache(profileFrames, _available.profileFrames);
  TryRefreshAvailabilityCache(profileAvatars, _available.avatars);
  TryRefreshAvailabilityCache(unitSkins, _available.unitsSkins);
  log("{0} after refresh. Last refresh {1} Cards={2}:{3} General={4}:{5} Frames={6}:{7} Avatars={8}:{9} "
      "Skins={10}:{11}",
      SynchronizedNow());
}

// Being cached isn't enough, as the cache may be up to a minute old or more. The second check
// refuses a card that has expired since the refresh; a card that has become available since then
// still waits for the next one.
bool Config::IsCardAvailable(std::string_view cardId) const {
  const auto& card = _available.cards.entries.Get(cardId);
  return card && IsAvailable(*card);
}

bool Config::IsGeneralAvailable(std::string_view cardId) const {
  const auto& general = _available.generals.entries.Get(cardId);
  return general && IsAvailable(*general);
}

// The order of the checks decides where an id fits several kinds: a shop item that is also part of
// an offer counts as Item. An empty item id has no type, whatever the product id says.
std::optional<PurchaseType> Config::FindPurchaseTypeByItemId(std::string_view itemId,
                                                             std::string_view productId) const {
  // Compares the id inside the entry, which may differ from its key in the map.
  const auto isThisItem = [&](const auto& entry) { return entry.second->id == itemId; };
  constexpr std::string_view kGrowthFund = "growthfund";

  if (itemId.empty()) return std::nullopt;
  if (std::ranges::any_of(shopItems, isThisItem)) return PurchaseType::Item;
  if (FindOfferIdsBySubOfferId(itemId) || dynamicOffers.Find(itemId)) return PurchaseType::Offer;
  if (std::ranges::any_of(battlePasses, isThisItem)) return PurchaseType::BattlePass;
  // Compares the part before the first underscore, or the whole id if there is none:
  // "GROWTHFUND_Nation" matches by "GROWTHFUND", while "growthfunds" doesn't.
  if (game::EqualIgnoringCase(itemId.substr(0, itemId.find('_')), kGrowthFund)) return PurchaseType::GrowthFund;
  // Unlike the checks around it, this one heeds case and matches anywhere in the id.
  if (itemId.find("event_pass") != std::string_view::npos) return PurchaseType::EventPass;
  if (game::EqualIgnoringCase(itemId, kPlayGapBpItemId) || game::EqualIgnoringCase(productId, kPlayGapBpItemId))
    return PurchaseType::Playgap;
  return std::nullopt;
}

// Gives the key of the first offer, in map order, whose composition lists the id.
std::optional<std::string> Config::FindOfferIdsBySubOfferId(std::string_view subOfferId) const {
  for (const auto& [id, offer] : offers)
    if (Contains(offer->composition, subOfferId)) return id;
  return std::nullopt;
}

// The first section that has the item decides. If its product is unknown the answer is nullopt,
// and later sections aren't tried even if they have the same item.
std::optional<std::string> Config::RetrieveProductId(std::string_view itemId, const player::Profile& profile) const {
  std::string productId;
  if (const auto& item = shopItems.Get(itemId))
    productId = item->productId;
  else if (const auto& subOffer = subOffers.Get(itemId))
    productId = subOffer->productId;
  else if (const auto& dynamicOffer = dynamicOffers.Get(itemId))
    productId = dynamicOffer->GetProductId(profile, *this);
  else
    return std::nullopt;

  const auto& product = products.Get(productId);
  // Returns the id stored in the product, not the key it was found by: key "a" may give "A".
  return product ? std::optional(product->id) : std::nullopt;
}

std::shared_ptr<const shop::Item> Config::GetShopItem(std::string_view itemId) const {
  return shopItems.Get(itemId).Hold();
}

std::vector<std::shared_ptr<const shop::Item>> Config::RetrieveBankItems(const player::Profile& profile) const {
  const auto league = profile.LeagueIdx(*this);
  const auto spent = profile.gameInfo.OrEmpty().priceOfPurchases;
  // Both limits are inclusive, and 0 means no limit. An ending league of 0 therefore admits every
  // league, not just the first.
  const auto isWithin = [](auto value, auto min, auto max) {
    return (min == 0 || value >= min) && (max == 0 || value <= max);
  };
  std::vector<std::shared_ptr<const shop::Item>> items;
  for (const auto& [id, item] : shopItems)
    if (item->type == shop::GoodsType::Bank && isWithin(league, item->startingLeague, item->endingLeague) &&
        isWithin(spent, item->priceOfPurchasesMin, item->priceOfPurchasesMax))
      items.push_back(item.Hold());
  return items;
}

std::shared_ptr<const shop::IOfferConfig> Config::GetOfferConfig(std::string_view offerId) const {
  if (const auto& offer = offers.Get(offerId)) return offer.Hold();
  return dynamicOffers.Get(offerId).Hold();
}

// The league before the first one above the rating is the one reached. With points 0, 100 and 300,
// a rating of 99 stops at index 1 and gives 0, 100 gives 1, and 5000 runs to the end and gives 2.
int Config::GetLeagueIndex(int rating) const {
  const auto isAbove = [&](const auto& league) { return league->points > rating; };
  return static_cast<int>(std::ranges::find_if(leagues, isAbove) - leagues.begin()) - 1;
}

std::shared_ptr<const leagues::League> Config::GetLeague(int rating) const {
  const int index = GetLeagueIndex(rating);
  return index < 0 ? nullptr : leagues[static_cast<std::size_t>(index)].Hold();
}

// A reward at exactly the rating counts as passed: with rewards at 10 and 20, a rating of 10 gives
// index 1. Beyond the last reward the result is still the last index, so callers can't take it as
// proof that something lies ahead.
int Config::GetNextRatingRewardIndex(int rating) const {
  return IndexOf(ratingRewards, [&](const auto& reward) { return reward->points > rating; });
}

// A reward is open while its own part is uncollected or, with the fund activated, while its
// non-blank fund part is. When everything is claimed the last index comes back, so the caller must
// check that reward itself.
int Config::GetFirstUnclaimedRewardIndex(const player::Profile& profile) const {
  const auto& claimed = profile.leagues.OrEmpty();
  const auto& fund = claimed.growthFund.OrEmpty();
  return IndexOf(ratingRewards, [&](const auto& reward) {
    return !Contains(claimed.collectedRatingRewards, reward->id) ||
           (fund.activated && !game::IsBlank(reward->growthFundReward) && !Contains(fund.collectedRewards, reward->id));
  });
}

int Config::GetRatingRewardIndex(std::string_view id) const {
  return IndexOf(ratingRewards, [&](const auto& reward) { return reward->id == id; });
}

int Config::GetRatingRewardIndex(std::string_view fundId, std::string_view id) const {
  // At raises an error for an unknown fund. The index is the position of the key in the iteration
  // order of the fund's rewards.
  return IndexOf(growthFunds.At(fundId)->rewards, [&](const auto& reward) { return reward.first == id; });
}

std::int64_t Config::GetLevelExperienceCost(int level) const {
  const auto& progressLevel = progressLevels.Get(level);
  return progressLevel ? progressLevel->experienceUpCost : -1;
}

std::shared_ptr<const matchmaking::MatchmakingConfig> Config::FindMatchmakingByModeConfig(
    float rating, requests::BattleMode battleMode) const {
  if (matchmakingByMode.empty()) {
    s_log.Error("MatchmakingByMode config is empty.");
    return nullptr;
  }
  // A mode without an entry becomes an empty list here, so both cases end in the same error below.
  const auto& tiers = matchmakingByMode.Get(battleMode).OrEmpty().values;
  if (tiers.empty()) {
    s_log.Error("MatchmakingByMode doesn't contain {0} mode.", battleMode);
    return nullptr;
  }
  const auto isReached = [&](const auto& tier) { return static_cast<float>(tier->minRating) <= rating; };
  const auto next = std::ranges::find_if_not(tiers, isReached);
  // Tiers aren't empty here, so begin can be read. A rating below the first tier still gets that
  // tier; otherwise the last one reached applies: with tiers at 0, 1000 and 2000, 999.5 gets the
  // first.
  return next == tiers.begin() ? next->Hold() : std::prev(next)->Hold();
}

bool Config::IsPlayWithBotEnabled(float rating, requests::BattleMode battleMode) const {
  const auto tier = FindMatchmakingByModeConfig(rating, battleMode);
  return tier && tier->botsEnabled;
}

// Searches all configured skins, available or not. An unknown skin and one without a card end
// alike, with an error in the log.
std::optional<std::string> Config::TryGetCardIdBySkinId(std::string_view skinId) const {
  const auto& cardId = unitSkins.Get(skinId).OrEmpty().cardId;
  if (!cardId.empty()) return cardId;
  s_log.Error("No config for skinId {0}", skinId);
  return std::nullopt;
}

std::optional<double> Config::TryGetSkinHpBuff(std::string_view skinId) const {
  if (game::IsBlank(skinId)) return std::nullopt;
  const auto& skin = GetAvailableUnitsSkins().Get(skinId);
  if (!skin) {
    s_log.Warning("No config for skinId {0}", skinId);
    return std::nullopt;
  }
  return skin->hpMultiplier > 1 ? std::optional(skin->hpMultiplier) : std::nullopt;
}

std::optional<int> Config::TryGetSkinHpBuffInPercentage(std::string_view skinId) const {
  const auto buff = TryGetSkinHpBuff(skinId);
  if (!buff) return std::nullopt;
  // Ties round to even in the default rounding mode: 1.125 gives 12.5 and then 12, 1.375 gives
  // 37.5 and then 38. The cap comes before the cast because converting a double too large for int,
  // such as infinity, is undefined.
  return static_cast<int>(std::min<double>(std::nearbyint((*buff - 1) * 100), std::numeric_limits<int>::max()));
}

std::optional<shop::Item> Config::TryGetItemForSkin(std::string_view skinId) const {
  const auto& skin = unitSkins.Get(skinId);
  if (!skin) return std::nullopt;
  // Built anew for each call from the skin's price; the fields not set here keep their defaults.
  shop::Item item;
  item.id = skinId;
  item.priceCurrency = skin->currencyId;
  item.priceAmount = skin->priceAmount;
  return item;
}

}  // namespace protomodel::config
