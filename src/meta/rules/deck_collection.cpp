/*
 * Edits, checks and sorts decks of cards, each tied to one nation. The editing methods make all
 * their checks before they touch the deck, so a refused change leaves it as it was, with the
 * reason in the log. Validation is separate: a deck may pass through states without a Conqueror
 * while it is edited, and only Validate turns them down. Decks sent back after an edit are merged
 * with the saved ones, so that cards the configuration no longer knows aren't lost.
 */
#include "meta/rules/deck_collection.h"

#include <algorithm>
#include <tuple>

#include "framework/utils/stable_sort.h"
#include "meta/rules/card_collection.h"
#include "meta/rules/check.h"
#include "meta/rules/lists.h"
#include "protomodel/cards/combat_parameters.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/runtime/json.h"

namespace game {
namespace {

using protomodel::cards::CardConfig;
using protomodel::cards::CardType;
using protomodel::cards::Deck;
using protomodel::player::inventory::Inventory;

// A single bit of visibleTags, tested with a mask: tags of 6 include it, tags of 3 don't.
constexpr std::int64_t kConquerorTag = 4;

const LoggerOf<DeckCollection> s_log;

// An unknown id is logged and gives an empty part, so callers must test the result or use OrEmpty.
const protomodel::Part<CardConfig>& FindCard(std::string_view cardId, const Config& config) {
  const auto& card = config.cards.Get(cardId);
  if (!card) s_log.Error("Unknown card ID: {0}", cardId);
  return card;
}

// Returns null when the card may not join the deck.
const CardConfig* FindNewcomer(std::string_view cardId, const Deck& deck, const Config& config) {
  if (IsListed(cardId, deck.cardIds) || IsListed(cardId, deck.buildingIds)) {
    s_log.Error("The deck already contains card ID: {0}: {1}", cardId, deck);
    return nullptr;
  }
  const auto& card = FindCard(cardId, config);
  if (card && card->nation == deck.nation) return &*card;
  if (card) s_log.Error("Wrong card nation {0}", card->nation);
  return nullptr;
}

auto FindSlot(std::string_view cardId, Deck& deck) {
  const auto slot = std::ranges::find(deck.cardIds, cardId);
  if (slot == deck.cardIds.end()) s_log.Error("The deck does not contain a card ID {0}: {1}", cardId, deck);
  return slot;
}

// CompareCards puts the greater card first, so the swapped arguments give ascending order.
bool IsBefore(const CardConfig& x, const CardConfig& y) { return DeckCollection::CompareCards(y, x); }

}  // namespace

Deck DeckCollection::Create(protomodel::cards::Nation nation) {
  Deck deck;
  deck.nation = nation;
  return deck;
}

bool DeckCollection::AddCard(std::string_view cardId, Deck& deck, const Config& config) {
  if (!Check::NotNull(config.deckSettings)) return false;
  const auto* const card = FindNewcomer(cardId, deck, config);
  if (!card) return false;
  // The limit counts cardIds alone, though a full list turns away a building too.
  if (std::ssize(deck.cardIds) >= config.deckSettings->maxCards) {
    s_log.Error("The deck is full: {0}", deck);
    return false;
  }
  (CardCollection::IsBuilding(*card) ? deck.buildingIds : deck.cardIds).emplace_back(cardId);
  return true;
}

// Only cardIds is searched, so the id of a building is reported as not found.
bool DeckCollection::RemoveCard(std::string_view cardId, Deck& deck) {
  const auto slot = FindSlot(cardId, deck);
  if (slot == deck.cardIds.end()) return false;
  deck.cardIds.erase(slot);
  return true;
}

bool DeckCollection::ReplaceCard(std::string_view oldCardId, std::string_view newCardId, Deck& deck,
                                 const Config& config) {
  if (!Check::NotNull(config.deckSettings)) return false;
  // Replacing a card with itself is let through, since FindNewcomer would refuse it as a
  // duplicate. The new card takes the old one's position.
  if (newCardId != oldCardId && !FindNewcomer(newCardId, deck, config)) return false;
  const auto slot = FindSlot(oldCardId, deck);
  if (slot == deck.cardIds.end()) return false;
  *slot = newCardId;
  return true;
}

bool DeckCollection::Validate(const Deck& deck, const Config& config, bool quiet) {
  if (!Check::NotNull(config.deckSettings)) return false;
  if (std::ssize(deck.cardIds) > config.deckSettings->maxCards) {
    if (!quiet) s_log.Error("The deck is full: {0}", deck);
    return false;
  }
  const bool hasConqueror = std::ranges::any_of(deck.cardIds, [&](const auto& id) {
    // An empty id marks an empty place: it counts towards the size, but is never looked up. A deck
    // of empty places therefore fails for want of a Conqueror.
    return !id.empty() && (FindCard(id, config).OrEmpty().visibleTags & kConquerorTag) != 0;
  });
  if (!hasConqueror && !quiet) s_log.Error("Has no Conqueror in deck: {0}", deck);
  return hasConqueror;
}

bool DeckCollection::ValidateWithIdx(const Deck& deck, int index, const Config& config) {
  if (!Validate(deck, config, false)) return false;
  // Validate has already made sure that the settings exist. With 3 presets, index 2 passes and
  // index 3 is refused.
  const int presets = config.deckSettings->MaxDeckPresets;
  if (index >= presets) s_log.Error("Wrong deck preset index: got {0}, want {1}", index, presets - 1);
  return index < presets;
}

bool DeckCollection::Validate(const DeckSet& deckSet, const Config& config) {
  for (const auto& [nation, presets] : deckSet.byNation)
    for (const auto& [index, deck] : presets->byIndex)
      if (!QuietValidate(*deck, config)) return false;
  return true;
}

// True only if the player could mend it: the current deck has no Conqueror of the selected nation,
// but the player owns one that is available.
bool DeckCollection::LacksConqueror(const Inventory& inventory, const Config& config) {
  const auto isConqueror = [&, nation = inventory.SelectedNation()](const auto& id) {
    const auto& card = config.cards.Get(id).OrEmpty();
    return card.nation == nation && (card.visibleTags & kConquerorTag) != 0;
  };
  return std::ranges::none_of(inventory.GetCurrentDeckCards(), isConqueror) &&
         std::ranges::any_of(inventory.cards, [&](const auto& owned) {
           return config.IsCardAvailable(owned.first) && isConqueror(owned.first);
         });
}

void DeckCollection::KeepUnknownCards(const DeckSet& former, DeckSet& decks, const Config& config) {
  const auto most = config.deckSettings.OrEmpty().maxCards;
  for (auto& [nation, presets] : decks.byNation) {
    for (auto& [index, deck] : presets->byIndex) {
      const auto& saved = former.byNation.Get(nation).OrEmpty().byIndex.Get(index).OrEmpty();
      const auto isUnknown = [&](const auto& id) { return !id.empty() && !config.cards.Find(id); };
      // A login may have taken cards out of the game, and places out of the deck, while it was edited.
      std::erase_if(deck->cardIds, [&](const auto& id) { return isUnknown(id) && !IsListed(id, saved.cardIds); });
      // A general that the configuration doesn't know gives way to the saved one.
      if (!config.generalCards.Find(deck->generalCardId)) deck->generalCardId = saved.generalCardId;
      // Trimming comes before the saved cards return, so they fill only free places: with a limit
      // of 8 and 7 cards in the deck, one of two unknown saved cards gets back in.
      if (config.deckSettings && std::ssize(deck->cardIds) > most) deck->cardIds.resize(most);
      for (const auto& id : saved.cardIds)
        if (isUnknown(id) && std::ssize(deck->cardIds) < most) AddOnce(id, deck->cardIds);
    }
  }
}

int DeckCollection::GetTypeCardsCount(const Deck& deck, CardType type, const Config& config) {
  int count = 0;
  for (const auto& id : deck.cardIds) {
    const auto& card = FindCard(id, config);
    // An unknown card makes the count unreliable, so -1 tells this apart from a true 0.
    if (!card) return -1;
    if (card->type == type) ++count;
  }
  return count;
}

void DeckCollection::SortDeck(Deck& deck, const Config& config) {
  // Empty and unknown ids must go first, because the sort looks up each remaining card with At.
  // Sorting therefore closes the gaps in a deck.
  std::erase_if(deck.cardIds, [&](const auto& id) { return id.empty() || !FindCard(id, config); });
  StableSortBy(deck.cardIds, [&](const auto& id) -> const CardConfig& { return *config.cards.At(id); }, &IsBefore);
}

void DeckCollection::SortCards(std::vector<std::shared_ptr<const CardConfig>>& cards) {
  StableSortBy(cards, [](const auto& card) -> const CardConfig& { return *card; }, &IsBefore);
}

bool DeckCollection::CompareCards(const CardConfig& x, const CardConfig& y) {
  const auto& a = x.combatParameters.OrEmpty();
  const auto& b = y.combatParameters.OrEmpty();
  // Tier decides and supply cost only breaks ties: tier 2 at cost 10 ranks above tier 1 at cost
  // 90. Cards equal in both are ordered neither way, so the stable sort leaves them as they stood.
  return std::tie(a.tier, a.supplyCost) > std::tie(b.tier, b.supplyCost);
}

}  // namespace game
