/*
 * Decides which cards and generals jokers can be spent on, and prices the shards that one of them
 * lacks for its next level. The list methods filter what the player owns by config and level,
 * while FindOffer first reduces a card or a general to the same Shards triple and then applies one
 * set of limits to it. Nothing here changes the profile. The lists are more lenient than the
 * offer, so a listed id may still get no offer.
 */
#include "meta/rules/joker_rules.h"

#include <cmath>

#include "meta/rules/card_collection.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/cards/joker.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"

namespace game {
namespace {

using protomodel::cards::Card;
using protomodel::cards::Rarity;

// Together the two limits rule out cheap levels: at a cost of 12, 7 owned shards are too few
// (0.58) and 8 leave only 4 missing. The lowest cost that can qualify is 13, with 8 owned and 5
// missing.
constexpr float RequiredShardsPercent = 0.6f;
constexpr int MinJokersToExchange = 5;

// Ids come in the order of the inventory's map. Cards without a config are skipped before the
// config is read, and isUsable runs last, so it sees only shown cards of the right rarity.
template <class IsUsable>
std::vector<std::string> OwnedCards(Rarity rarity, const Profile& profile, const Config& config, IsUsable isUsable) {
  std::vector<std::string> ids;
  for (const auto& [id, card] : profile.inventory.OrEmpty().cards) {
    const auto& cardConfig = config.cards.Get(id);
    if (cardConfig && cardConfig->rarity == rarity && CardExt::IsShown(*cardConfig, config) && isUsable(*card))
      ids.push_back(id);
  }
  return ids;
}

struct Shards {
  Rarity rarity{};
  int owned = 0;
  int required = 0;
};

// Nullopt when shards can't raise the level now: at the top level, before the sublevels of the
// current one are complete, or when the level has no listed cost.
std::optional<Shards> ShardsOfCard(const Card& card, const Config& config) {
  const auto settings = CardCollection::GetCardsSettings(card, config);
  if (!settings || card.level >= settings->maxLevel || card.subLevel < settings->subLevels) return std::nullopt;
  const auto* const required = settings->upCostByLevel.Find(card.level);
  if (!required) return std::nullopt;
  return Shards{CardCollection::GetCardRarity(card.id, config), card.shards, *required};
}

// A general can't outgrow the player's level in its nation: at general level 3 and nation level 3
// there is no result, however many shards are there.
std::optional<Shards> ShardsOfGeneral(std::string_view id, const Profile& profile, const Config& config) {
  const auto& general = profile.inventory.OrEmpty().generals.Get(id);
  const auto& generalConfig = config.generalCards.Get(id);
  if (!general || !generalConfig || general->level >= profile.LevelByNation(generalConfig->nation)) return std::nullopt;
  const auto* const required = config.generalsSettings.OrEmpty().upCostByLevel.Find(general->level);
  return required ? std::optional(Shards{Rarity::Generals, general->shards, *required}) : std::nullopt;
}

}  // namespace

std::vector<std::string> JokerRules::UsableCards(Rarity rarity, const Profile& profile, const Config& config) {
  if (rarity != Rarity::Generals)
    return OwnedCards(rarity, profile, config, [&](const Card& card) {
      const auto settings = CardCollection::GetCardsSettings(card, config);
      return settings && card.level < settings->maxLevel;
    });
  std::vector<std::string> ids;
  // Generals have no maximum level in this check. A level counts as open when its upgrade has a
  // positive cost, and the nation's level, which ShardsOfGeneral does heed, is left out.
  for (const auto& [id, general] : profile.inventory.OrEmpty().generals) {
    const auto& generalConfig = config.generalCards.Get(id);
    if (generalConfig && CardExt::IsShown(*generalConfig, config) &&
        id != config.common.OrEmpty().softTutorialGeneral &&
        config.generalsSettings.OrEmpty().upCostByLevel.Get(general->level) > 0)
      ids.push_back(id);
  }
  return ids;
}

std::vector<std::string> JokerRules::UsableMasteryCards(Rarity rarity, const Profile& profile, const Config& config) {
  return OwnedCards(rarity, profile, config, [&](const Card& card) {
    return !CardCollection::IsBuilding(card.id, config) && card.masteryLevel < config.common.OrEmpty().maxMasteryLevel;
  });
}

std::optional<JokerRules::Offer> JokerRules::FindOffer(std::string_view cardId, const Card* card,
                                                       const Profile& profile, const Config& config) {
  // Held until the function returns, because the raw pointer in card may point into it.
  const auto owned = profile.inventory.OrEmpty().cards.Get(cardId).Hold();
  if (!card) card = owned.get();
  // An id that isn't among the cards is looked up as a general, and then the card argument plays
  // no part.
  const auto shards = !config.cards.Get(cardId) ? ShardsOfGeneral(cardId, profile, config)
                      : card                    ? ShardsOfCard(*card, config)
                                                : std::nullopt;
  // The difference is tested first, so a cost of 0 with no negative shards returns before the
  // division. With 12 of 20 shards the share is exactly at the limit and passes, and 8 are
  // missing.
  if (!shards || shards->required - shards->owned < MinJokersToExchange ||
      static_cast<float>(shards->owned) / static_cast<float>(shards->required) < RequiredShardsPercent)
    return std::nullopt;
  const auto* const rate = config.jokersSettings.OrEmpty()
                               .byRarity.Get(shards->rarity)
                               .OrEmpty()
                               .exchangeRateFromHardByLeague.Find(profile.LeagueIdx(config));
  if (!rate) return std::nullopt;
  const int missing = shards->required - shards->owned;
  // Rounded down in the player's favour: at a rate of 2.5, 7 missing shards cost 17 rather than
  // 17.5.
  return Offer{shards->rarity, missing, static_cast<int>(std::floor(*rate * static_cast<float>(missing)))};
}

}  // namespace game
