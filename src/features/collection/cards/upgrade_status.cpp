/*
 * Works out what a card can do next on its way up, from the card passed in and the current profile
 * and configuration. CanUpgradeStatus returns the first answer that fits, so the order of its
 * checks is the rule itself. Mastery is judged apart from it, and GetStateByPriority picks one
 * flag when a caller has combined several.
 */
#include "features/collection/cards/upgrade_status.h"

#include "framework/locators/global_services.h"
#include "meta/rules/card_collection.h"
#include "meta/server/meta_server.h"
#include "protomodel/config/config.h"
#include "protomodel/mastery/mastery.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "ui/routes/jokers.h"

namespace game::collection {
namespace {

template <class CardOrId>
bool CanUseJokersFor(const CardOrId& card) {
  const auto jokers = GlobalServices::Get<IJokerOfferService>();
  return jokers->IsPossibleToUpgrade(card, *MetaServer::Config(), *MetaServer::Profile());
}

}  // namespace

// The list runs from the most to the least important flag: a state with both TrainingAvailable and
// LevelUpAvailable gives LevelUpAvailable. A state with none of the listed flags comes back
// unchanged.
UpgradeCardState GetStateByPriority(UpgradeCardState state) {
  using enum UpgradeCardState;
  for (const auto flag : {LevelUpAvailable, GoToOffer, UseJokersAvailable, MasteryUpgradeAvailable, TrainingAvailable})
    if (HasAny(state, flag)) return flag;
  return state;
}

UpgradeCardResult CollectionExtensions::CanUpgradeStatus(const Card& card,
                                                         const protomodel::cards::CardConfig& cardConfig,
                                                         std::int64_t coins) {
  using enum UpgradeCardState;
  const auto config = MetaServer::Config();
  const auto& settings = *config->cardsSettings->byRarity.At(cardConfig.rarity);
  if (!CardExt::IsCardAvailable(card, *config)) return {};
  // A card that the player lacks goes to its offer before its level is looked at. Without an offer
  // it passes through the same checks as an owned one.
  if (!MetaServer::Profile()->inventory.OrEmpty().IsCardInInventory(card.id))
    if (auto offer = HasOffer(card.id)) return {GoToOffer, std::move(*offer), ProposalType::Offer};
  const auto* const price = settings.upCostByLevel.Find(card.level);
  if (card.level >= settings.maxLevel || !price) return {MaxLevelReached};

  // Sublevels cost coins and come before the level itself: with 5 sublevels set, a card at
  // sublevel 4 still trains, and only at 5 do its shards count.
  if (card.subLevel < settings.subLevels)
    return {coins < CardCollection::CardSubLevelUpCost(card, settings) ? NotEnoughMoney : TrainingAvailable};
  if (card.shards >= *price) return {LevelUpAvailable};
  // Shards are short from here on; an offer is preferred to jokers.
  if (auto offer = HasOffer(card.id)) return {GoToOffer, std::move(*offer), ProposalType::Offer};
  return {CanUseJokers(card) ? UseJokersAvailable : NotEnoughShards};
}

bool CollectionExtensions::IsMasteryUpgradeAvailable(const Card& card) {
  const auto config = MetaServer::Config();
  const auto nextLevel = card.masteryLevel + 1;
  // The highest mastery level can itself be reached: with a maximum of 5, a card at 4 passes and
  // one at 5 doesn't.
  if (nextLevel > config->common.OrEmpty().maxMasteryLevel) return false;
  const auto& next = config->masterySettings.OrEmpty().masteryConfigByMasteryLevel.Get(nextLevel);
  const auto& cardConfig = config->cards.Get(card.id);
  if (!next || !cardConfig || card.level < next->unitLevel) return false;
  const auto& price = next->masteryPriceByRarity.Get(cardConfig->rarity);
  const auto points = MetaServer::Profile()->inventory.OrEmpty().GetMasteryPoints(card.id);
  // At least one point is needed, even where the price is zero.
  return price && points > 0 && points >= price->masteryPoints;
}

std::optional<std::string> CollectionExtensions::HasOffer(const std::string& cardId) {
  const auto proposal = GlobalServices::Get<ICardProposalFinderService>()->TryFindCardProposal(cardId);
  // A proposal of another type counts as no offer.
  if (!proposal || proposal->Type != ProposalType::Offer) return std::nullopt;
  return proposal->Source;
}

bool CollectionExtensions::CanUseJokers(const Card& card) { return CanUseJokersFor(card); }
bool CollectionExtensions::CanUseJokers(const std::string& cardId) { return CanUseJokersFor(cardId); }

}  // namespace game::collection
