// Decks: which cards may go into them, and when they are fit for a battle.
#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "meta/rules/messages.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/common.proto.h"
#include "protomodel/cards/deck.proto.h"

namespace protomodel::player::inventory {
struct Inventory;
}

namespace game {

class DeckCollection {
 public:
  using Card = protomodel::cards::Card;
  using CardConfig = protomodel::cards::CardConfig;
  using Deck = protomodel::cards::Deck;
  using DeckSet = protomodel::cards::DeckSet;

  static Deck Create(protomodel::cards::Nation nation);

  // Edits. A deck takes each card of its nation once. An edit that fails is logged and leaves the deck as it was.
  static bool AddCard(std::string_view cardId, Deck& deck, const Config& config);
  static bool AddCard(const Card& card, Deck& deck, const Config& config) { return AddCard(card.id, deck, config); }
  static bool RemoveCard(std::string_view cardId, Deck& deck);
  static bool RemoveCard(const Card& card, Deck& deck) { return RemoveCard(card.id, deck); }
  static bool ReplaceCard(std::string_view oldCardId, std::string_view newCardId, Deck& deck, const Config& config);
  static bool ReplaceCard(const Card& oldCard, const Card& newCard, Deck& deck, const Config& config) {
    return ReplaceCard(oldCard.id, newCard.id, deck, config);
  }

  // A valid deck isn't too large and has a unit that can capture points. The checks of a whole set are quiet.
  static bool Validate(const Deck& deck, const Config& config, bool quiet);
  static bool QuietValidate(const Deck& deck, const Config& config) { return Validate(deck, config, true); }
  static bool ValidateWithIdx(const Deck& deck, int index, const Config& config);
  static bool Validate(const DeckSet& deckSet, const Config& config);
  static bool QuietValidate(const DeckSet& deckSet, const Config& config) { return Validate(deckSet, config); }
  // Whether the current deck has no unit that can capture points, although the player owns one of its nation.
  static bool LacksConqueror(const protomodel::player::inventory::Inventory& inventory, const Config& config);

  // Gives edited decks back the cards that the former ones held and that this version doesn't know, as far as there is
  // room: nobody has seen them, and so nobody has taken them out. Takes out what has left the game during the edit.
  static void KeepUnknownCards(const DeckSet& former, DeckSet& decks, const Config& config);

  // Returns -1 when the deck has an unknown unit.
  static int GetTypeCardsCount(const Deck& deck, protomodel::cards::CardType type, const Config& config);

  // Units are sorted by tier, then by supply cost; equal ones keep their order. A deck loses its empty and unknown ids.
  static void SortDeck(Deck& deck, const Config& config);
  static void SortCards(std::vector<std::shared_ptr<const CardConfig>>& cards);
  static bool CompareCards(const CardConfig& x, const CardConfig& y);  // true when x belongs after y
};

}  // namespace game
