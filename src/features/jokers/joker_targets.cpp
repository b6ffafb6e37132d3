/*
 * Works through the player's jokers from the highest rarity down and finds the cards that each can
 * be spent on. TryInitializeNextJoker takes the next targets off the queue, asks PossibleCards
 * whether some card can still gain from them, and then sets the joker item and the nations to
 * choose from. PossibleCards puts the cards through NationToOffer, which checks them against the
 * configuration, and FindProgress, which measures them in the player's inventory. For shards, Kind
 * reads the current targets, so _current has to be set before PossibleCards runs.
 */
#include "features/jokers/joker_targets.h"

#include <algorithm>

#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/utils/stable_sort.h"
#include "meta/items/item_parser.h"
#include "meta/rules/card_collection.h"
#include "meta/rules/general_collection.h"
#include "meta/server/meta_server.h"
#include "platform/core/text.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "ui/visual/visual_config.h"

namespace game::jokers {
namespace {

const LoggerOf<class JokersExchangeViewController> s_log;

std::optional<CardProgress> ProgressOfGeneral(const std::string& id, const Profile& profile, const Config& config) {
  const auto general = profile.inventory.OrEmpty().generals.Get(id).Hold();
  // The options are asked for only when the player has the general. A missing general and missing
  // options both end as nullopt, so the code below may dereference the two.
  const auto options = general ? GeneralCollection::NewUpgradeGeneralOpts(*general, profile, config) : std::nullopt;
  if (!options) return std::nullopt;
  return CardProgress{general->shards, static_cast<int>(options->generalSettings->upCostByLevel.Get(general->level)),
                      general->level, options->maxLevelTotal};
}

CardProgress ProgressOfMastery(const protomodel::cards::Card& card, const Profile& profile, const Config& config) {
  // The price of the next step stands under the level plus one: a card at mastery 2 looks up entry
  // 3. Without such an entry the OrEmpty calls lead to a price of 0.
  const auto& next = config.masterySettings.OrEmpty().masteryConfigByMasteryLevel.Get(card.masteryLevel + 1).OrEmpty();
  return {profile.inventory->GetMasteryPoints(card.id),
          next.masteryPriceByRarity.Get(CardCollection::GetCardRarity(card.id, config)).OrEmpty().masteryPoints,
          card.masteryLevel, config.common.OrEmpty().maxMasteryLevel};
}

// Nullopt for a card that can't be offered. That is logged when it is a fault of the configuration.
std::optional<Nation> NationToOffer(const std::string& id, CardKind kind, const Config& config) {
  if (kind == CardKind::GeneralCard) {
    const auto& general = config.GetAvailableGeneralCards().Get(id);
    if (!general) s_log.Error("<color=red>No general config id {0}, skipping.</color>", id);
    // The general of the soft tutorial is configured but never offered, which is no fault, so it
    // drops out without a log.
    return general && id != config.common.OrEmpty().softTutorialGeneral ? std::optional(general->nation) : std::nullopt;
  }
  const auto& card = config.GetAvailableCards().Get(id);
  if (!card) {
    s_log.Error("<color=red>No card config id {0}, skipping. Available count={1} full={2}</color>", id,
                config.GetAvailableCards().size(), config.cards.size());
    return std::nullopt;
  }
  // Buildings drop out silently while their feature is off.
  if (CardCollection::IsBuilding(*card) &&
      !GlobalServices::Get<IFeatureFlags>()->IsActive(FeatureNames::featureBuildingCards))
    return std::nullopt;
  if (VisualConfigProvider::SquadResourcesConfig().IsResourcePresent(id)) return card->nation;
  s_log.Error("<color=yellow>No squad resource for id {0}, skipping.</color>", id);
  return std::nullopt;
}

}  // namespace

std::optional<CardProgress> FindProgress(const std::string& cardId, CardKind kind, const Profile& profile,
                                         const Config& config) {
  if (kind == CardKind::GeneralCard) return ProgressOfGeneral(cardId, profile, config);
  const auto& card = profile.inventory.OrEmpty().cards.Get(cardId);
  // Null settings stand for two cases: the player lacks the card, or the configuration has nothing
  // for it. Only the second is logged here.
  const auto settings = card ? CardCollection::GetCardsSettings(*card, config) : nullptr;
  if (!settings) {
    if (card)
      s_log.Error("<color=red>No card in settings for rarity {0}, skipping.</color>",
                  CardCollection::GetCardRarity(card->id, config));
    return std::nullopt;
  }
  if (kind == CardKind::UnitMastery) return ProgressOfMastery(*card, profile, config);
  return CardProgress{card->shards, settings->upCostByLevel.Get(card->level), card->level, settings->maxLevel};
}

JokerQueue::JokerQueue(JokerType type, std::vector<JokersTargets> targets) : _type(type), _targets(std::move(targets)) {
  // The minus makes the order descending: rarities 1, 3, 2 get the keys -1, -3, -2 and come out as
  // 3, 2, 1. Targets of equal rarity keep their order.
  StableSortBy(_targets, [](const JokersTargets& target) { return -static_cast<int>(target.rarity); });
}

CardKind JokerQueue::Kind() const {
  if (_type == JokerType::Mastery) return CardKind::UnitMastery;
  return _current.rarity == Rarity::Generals ? CardKind::GeneralCard : CardKind::UnitCard;
}

bool JokerQueue::TryInitializeNextJoker() {
  while (!_targets.empty()) {
    _current = _targets.front();
    _targets.erase(_targets.begin());
    const auto cards = PossibleCards(Nation::NoNation);
    // all_of also holds for an empty list, so targets without a single usable card are skipped
    // just like those whose cards are all at the top.
    if (std::ranges::all_of(cards, &CardListEntry::IsLastLevel)) {
      s_log.Error("No card can use the jokers of rarity {0}", _current.rarity);
      continue;
    }
    const auto config = MetaServer::Config();
    const auto prefix = _type == JokerType::Mastery ? MasteryJokerItem::Prefix : game::JokerItem::Prefix;
    _jokerItem =
        ItemParser::CreateItem(std::string(prefix) + ToLower(ToString(_current.rarity)), _current.amount, *config);
    _possibleNations.clear();
    // Each nation is added once, at the place of its first card. Cards at their top level count as
    // well.
    for (const auto& card : cards)
      if (const auto nation = NationToOffer(card.CardId, Kind(), *config);
          nation && !std::ranges::count(_possibleNations, *nation))
        _possibleNations.push_back(*nation);
    return true;
  }
  return false;
}

std::vector<CardListEntry> JokerQueue::PossibleCards(Nation nation) const {
  const auto config = MetaServer::Config();
  const auto profile = MetaServer::Profile();
  std::vector<CardListEntry> cards;
  for (const std::string id : _current.cardIds) {
    const auto cardNation = NationToOffer(id, Kind(), *config);
    if (!cardNation || (nation != Nation::NoNation && nation != *cardNation)) continue;
    if (const auto progress = FindProgress(id, Kind(), *profile, *config))
      cards.push_back({id, progress->IsAtTop()});
    else
      s_log.Error("<color=red>No card in inventory id {0}, skipping.</color>", id);
  }
  return cards;
}

}  // namespace game::jokers
