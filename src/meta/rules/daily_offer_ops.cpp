/*
 * Fills the two daily sections of the shop, the single offers and the lootboxes, and stores each
 * in the profile with the time of its draw. Both pass the configured items through the same
 * filters of period, league and tutorial. Offers are then grouped by slot, one item is picked for
 * each slot and turned into a shop item with a concrete reward, while lootboxes take the
 * guaranteed ones first and draw the rest by weight. A caller asks NeedToRefresh first, since
 * Refresh itself replaces the section without looking at its age.
 */
#include "meta/rules/daily_offer_ops.h"

#include <algorithm>
#include <optional>

#include "meta/items/amounts.h"
#include "meta/items/item_parser.h"
#include "meta/rules/card_collection.h"
#include "meta/rules/daily_refresh.h"
#include "meta/rules/lists.h"
#include "meta/rules/weighted_draw.h"
#include "platform/core/format.h"
#include "platform/core/text.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/combat_parameters.h"
#include "protomodel/config/config.h"
#include "protomodel/leagues/league.proto.h"
#include "protomodel/mastery/mastery.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/inventory/items.proto.h"
#include "protomodel/player/profile.h"
#include "protomodel/shop/shop.proto.h"

namespace game {
namespace {

using protomodel::EndOf;
using protomodel::SynchronizedNow;
using protomodel::cards::CardConfig;
using protomodel::shop::DailyOffersItem;
using protomodel::shop::RewardType;
using protomodel::shop::UnitOfferAvailability;
using ShopItem = protomodel::shop::Item;
using Slot = std::vector<const DailyOffersItem*>;

// As a bound of a period or of a range of leagues, this value means that the side has no limit.
constexpr int kOpen = -1;

std::int64_t RefreshOffset(const Config& config) { return config.dailyOffersSettings.OrEmpty().refreshTime; }

// The filters of both sections. An item is a daily offer's or a lootbox's.

bool InActivePeriod(std::int64_t now, const auto& item, const Config& config) {
  // Both bounds move by the refresh offset, so an item comes and goes with the daily change. The
  // comparisons are strict: at the exact instant of either bound the item is out.
  return (item.startTime == kOpen || EndOf(item.startTime, RefreshOffset(config)) < now) &&
         (item.endTime == kOpen || now < EndOf(item.endTime, RefreshOffset(config)));
}

bool LeagueAllowed(int league, const auto& item) {
  return (item.startingLeague == kOpen || item.startingLeague <= league) &&
         (item.endingLeague == kOpen || league <= item.endingLeague);
}

// Until a tutorial is completed, the item that it needs isn't left to chance.
bool TutorialAsserted(const auto& item, const Profile& profile) {
  // Step 0 stands for an item that belongs to no tutorial.
  return item.tutorialStep != 0 && !profile.IsTutorialCompleted(item.tutorialStep);
}

// Daily offers

bool UnitAvailabilityAsserted(std::string_view cardId, const DailyOffersItem& item, const Profile& profile) {
  switch (item.unitAvailability) {
    case UnitOfferAvailability::All: return true;
    case UnitOfferAvailability::OnlyReceived: return profile.IsCardInInventory(cardId);
    case UnitOfferAvailability::OnlyUnreceived: return !profile.IsCardInInventory(cardId);
  }
  return false;
}

// A card that no league lists counts to the first one.
int LeagueOf(const CardConfig& card, const Config& config) {
  // The first league in configuration order wins: a card listed by the leagues at index 2 and 4
  // counts to 2.
  const auto league =
      std::ranges::find_if(config.leagues, [&](const auto& one) { return IsListed(card.id, one->cardIds); });
  return league != config.leagues.end() ? static_cast<int>(league - config.leagues.begin()) : 0;
}

// NoRarity and tier 0 match every card. The league bounds are inclusive and, unlike those of
// LeagueAllowed, have no value for an open side.
bool Qualifies(const CardConfig& card, const DailyOffersItem& item, const Config& config) {
  const int league = LeagueOf(card, config);
  return (item.rarity == protomodel::cards::Rarity::NoRarity || item.rarity == card.rarity) &&
         item.cardMinLeague <= league && league <= item.cardMaxLeague &&
         (item.cardTier == 0 || item.cardTier == card.combatParameters.OrEmpty().tier);
}

// Whether the player can see the card, and lacks any shards or mastery points on its way to the top.
bool IsUseful(const CardConfig& card, RewardType type, const Profile& profile, const Config& config) {
  const bool isMastery = type == RewardType::Mastery;
  if (!CardExt::IsShown(card, config) || (isMastery && CardCollection::IsBuilding(card))) return false;
  const auto& owned = profile.inventory.OrEmpty().cards.Get(card.id);
  // A card that the player doesn't own yet is useful whatever the reward type, as there is no
  // progress to measure.
  if (!owned) return true;
  // The sum starts below zero by what the player has and grows by each cost still ahead. With 30
  // shards at level 3, a top level of 5 and costs of 20 and 40 at levels 3 and 4, it ends at 30,
  // so the card is useful. With 60 shards it ends at 0 and the card is not.
  int missing = isMastery ? -profile.inventory->GetMasteryPoints(card.id) : -owned->shards;
  if (isMastery) {
    // A mastery step is keyed by the level it leads to, so the current level is already paid and
    // left out.
    for (const auto& [level, step] : config.masterySettings.OrEmpty().masteryConfigByMasteryLevel)
      if (level > owned->masteryLevel) missing += step->masteryPriceByRarity.Get(card.rarity).OrEmpty().masteryPoints;
  } else if (const auto ladder = CardCollection::GetCardsSettings(card.id, config)) {
    // Shard costs are keyed by the level being left, so the current level counts and the top one
    // doesn't.
    for (const auto& [level, shards] : ladder->upCostByLevel)
      if (owned->level <= level && level < ladder->maxLevel) missing += shards;
  }
  return missing > 0;
}

// A card named by the item skips Qualifies, but still has to pass the tests of availability and
// usefulness below. An unknown or missing cardId opens the choice to the whole configuration.
std::optional<std::string> GenerateCardId(const DailyOffersItem& item, const Profile& profile, const Config& config) {
  std::vector<std::string> ids;
  if (config.cards.Find(item.cardId)) {
    ids.push_back(item.cardId);
  } else {
    for (const auto& [id, card] : config.cards)
      if (Qualifies(*card, item, config)) ids.push_back(card->id);
  }
  std::erase_if(ids, [&](const auto& id) {
    return !UnitAvailabilityAsserted(id, item, profile) || !IsUseful(*config.cards.At(id), item.type, profile, config);
  });
  return ids.empty() ? std::nullopt : std::optional(GetRandom(ids));
}

std::optional<std::string> DefineReward(const DailyOffersItem& item, const Profile& profile, const Config& config) {
  switch (item.type) {
    case RewardType::Soft: return "Coins";
    case RewardType::Hard: return "Tokens";
    case RewardType::Shards: return GenerateCardId(item, profile, config);
    case RewardType::Mastery: {
      // Without a card there must be no reward at all, as the prefix alone would name no item.
      const auto cardId = GenerateCardId(item, profile, config);
      return cardId ? std::optional(std::string(MasteryPointItem::Prefix) + *cardId) : std::nullopt;
    }
    default: return std::nullopt;
  }
}

protomodel::Map<std::int32_t, Slot> FilterCandidates(std::int64_t now, const std::vector<protomodel::String>& excluded,
                                                     const Profile& profile, const Config& config) {
  const int league = profile.LeagueIdx(config);
  protomodel::Map<std::int32_t, Slot> slots;
  for (const auto& [id, item] : config.dailyOffersItems) {
    if (IsListed(item->id, excluded) || !InActivePeriod(now, *item, config) || !LeagueAllowed(league, *item)) continue;
    const bool isOfCard = item->type == RewardType::Shards || item->type == RewardType::Mastery;
    // The card drawn here is thrown away; only whether one exists matters. CreateOffer draws
    // again, so this keeps items that can't yield a card from taking a slot's draw.
    if (!isOfCard || GenerateCardId(*item, profile, config)) slots[item->slot].push_back(&*item);
  }
  return slots;
}

// An unfinished tutorial's item beats the weights, and the first such item in the slot wins. Null
// means that the draw picked nothing.
const DailyOffersItem* DetermineSlot(const Slot& slot, const Profile& profile) {
  auto chosen = std::ranges::find_if(slot, [&](const auto* item) { return TutorialAsserted(*item, profile); });
  if (chosen == slot.end()) chosen = DrawByWeight(slot, &DailyOffersItem::weight);
  return chosen != slot.end() ? *chosen : nullptr;
}

std::optional<ShopItem> CreateOffer(const DailyOffersItem& item, const Profile& profile, const Config& config) {
  const auto amount = static_cast<int>(ItemParser::RandomAmount(item.count.OrEmpty()));
  const auto rewardId = DefineReward(item, profile, config);
  if (!rewardId) return std::nullopt;
  ShopItem offer;
  offer.id = item.id;
  offer.discount = item.discount;
  offer.tags = item.tags;
  offer.bonus = item.bonus;
  offer.priceCurrency = item.priceCurrency;
  // The price covers the whole amount: at 5 per unit, an amount of 20 costs 100, and the reward
  // reads "Coins#20" for soft currency.
  offer.priceAmount = static_cast<int>(MultiplyWrapping(item.pricePerUnit, amount));
  offer.reward = Format("{0}#{1}", *rewardId, amount);
  offer.enabled = true;
  return offer;
}

// Lootboxes

bool AdsAsserted(const ShopItem& item) { return !IsBlank(item.adsPlacementId); }

bool AdsAllowed(const ShopItem& item, const Config& config) {
  return !AdsAsserted(item) || config.IsFeatureEnabled(ShopConstants::FeatureVideoAdsItemShop);
}

// Only a box whose range begins at the player's league counts as new with the promotion; one that
// opened in an earlier league goes to the draw.
bool PromotionAsserted(const ShopItem& item, bool promote, int league) {
  return promote && item.privileged && league == item.startingLeague;
}

std::vector<protomodel::Part<ShopItem>> DrawLootboxes(std::int64_t now, const Profile& profile, const Config& config,
                                                      bool promote) {
  const int league = profile.LeagueIdx(config);
  // The settings are read without a test here, so the caller must have made sure that they exist.
  const int count = config.dailyOffersSettings->lootboxesCount;
  std::vector<protomodel::Part<ShopItem>> boxes;
  std::vector<const ShopItem*> pool;
  for (const auto& [id, item] : config.shopItems) {
    // Guaranteed boxes are capped too: when they fill every place, later ones in the configuration
    // are left out and nothing is drawn.
    if (std::ssize(boxes) >= count) break;
    if (item->type != protomodel::shop::GoodsType::Lootbox || !InActivePeriod(now, *item, config) ||
        !LeagueAllowed(league, *item) || !AdsAllowed(*item, config))
      continue;
    if (PromotionAsserted(*item, promote, league) || AdsAsserted(*item) || TutorialAsserted(*item, profile))
      boxes.emplace_back(*item);
    else
      pool.push_back(&*item);
  }
  // With a count of 4 and 2 guaranteed boxes, up to 2 are drawn. The place advances even when a
  // draw picks nothing, which keeps the loop finite.
  for (auto place = std::ssize(boxes); place < count && !pool.empty(); ++place) {
    const auto drawn = DrawByWeight(pool, &ShopItem::weight);
    if (drawn == pool.end()) continue;
    boxes.emplace_back(**drawn);
    // Erasing keeps a box from being drawn twice. It must come after the copy, because it
    // invalidates the iterator.
    pool.erase(drawn);
  }
  return boxes;
}

}  // namespace

std::int64_t DailyOfferOps::GetLastRefreshTime(const Config& config) {
  return LastDailyRefresh(SynchronizedNow(), RefreshOffset(config));
}

std::int64_t DailyOfferOps::GetNextRefreshTime(const Config& config) {
  return NextDailyRefresh(SynchronizedNow(), RefreshOffset(config));
}

bool DailyOfferOps::NeedToRefresh(const Profile& profile, const Config& config) {
  return !profile.dailyOffers || profile.dailyOffers->refreshed < GetLastRefreshTime(config);
}

// The section is built aside and stored at the end, because the excluded ids still live in the old
// one. Only the previous draw is excluded: an item offered today is barred from the next draw and
// may return in the one after. Without settings the section becomes empty.
void DailyOfferOps::Refresh(Profile& profile, const Config& config) {
  protomodel::shop::DailyOffers offers;
  if (config.dailyOffersSettings) {
    offers.refreshed = SynchronizedNow();
    const auto& excluded = profile.dailyOffers.OrEmpty().lastGenerated;
    for (const auto& [index, slot] : FilterCandidates(offers.refreshed, excluded, profile, config)) {
      const auto* const item = DetermineSlot(slot, profile);
      auto offer = item ? CreateOffer(*item, profile, config) : std::nullopt;
      // A slot whose offer can't be made stays empty, and its item isn't recorded as generated.
      if (!offer) continue;
      offers.lastGenerated.push_back(offer->id);
      offers.items.emplace_back(std::move(*offer));
    }
  }
  profile.dailyOffers = std::move(offers);
}

bool DailyLootboxOps::NeedToRefresh(const Profile& profile, const Config& config) {
  return !profile.dailyLootboxes || profile.dailyLootboxes->refreshed < GetLastRefreshTime(config);
}

// Unlike the offers, boxes of the previous draw aren't excluded and may come again at once.
void DailyLootboxOps::Refresh(Profile& profile, const Config& config, bool promote) {
  protomodel::shop::Lootboxes lootboxes;
  if (config.dailyOffersSettings) {
    lootboxes.refreshed = SynchronizedNow();
    lootboxes.items = DrawLootboxes(lootboxes.refreshed, profile, config, promote);
  }
  profile.dailyLootboxes = std::move(lootboxes);
}

}  // namespace game
