// The player's inventory.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/core/date_time.h"
#include "protomodel/cards/common.proto.h"
#include "protomodel/player/inventory/inventory.proto.h"

namespace protomodel::cards {
struct Deck;
struct General;
}  // namespace protomodel::cards
namespace protomodel::config {
struct Config;
}

namespace protomodel::player::inventory {

// Screens edit the decks of a copy. A missing preset or deck of the selected nation is a key-not-found error.
struct Inventory final : InventoryFields {
  // Nations.
  cards::Nation SelectedNation() const;
  void SetSelectedNation(cards::Nation nation);
  int SelectedNationLevel() const { return LevelByNation(SelectedNation()); }
  int LevelByNation(cards::Nation nation) const;
  std::int64_t ExperienceByNation(cards::Nation nation) const;
  // Refills the list with the nations of the player's available unit cards, each once.
  void FillAvailableNationsNonAlloc(const config::Config& config, std::vector<cards::Nation>& availableNations) const;

  // The current deck: of the selected nation, in its selected preset.
  std::pair<int, std::shared_ptr<cards::Deck>> GetCurrentDeck() const;  // with the preset's index
  std::vector<String>& GetCurrentDeckCards() const;                     // edits change the deck
  std::shared_ptr<cards::General> GetCurrentGeneral() const;            // null when the player doesn't own it
  std::shared_ptr<cards::Deck> GetCurrentNationDeck(cards::Nation nation) const;
  bool TrySwitchDeck(int index);
  void ReplaceCurrentGeneral(std::string id);
  // Moves the later cards on, and fills a gap with empty slots.
  void PlaceCardInDeckAtIndex(std::string id, int targetIndex);
  void RemoveEmptyFromDeckCards();
  int GetFirstEmptySlotInDeck(const config::Config& config) const;  // -1 when the deck is full

  // Cards and mastery.
  bool IsCardInInventory(std::string_view cardId) const { return cards.Find(cardId) != nullptr; }
  bool IsGeneralInInventory(std::string_view generalId) const { return generals.Find(generalId) != nullptr; }
  bool HasAnyMasteryCard() const;
  int GetMasteryPoints(std::string_view cardId) const;

  // The horn of plenty: how full it is, from 0 to 1, and the whole minutes until it is full.
  float GetHornOfPlentyProgress(const config::Config& config) const;
  std::int64_t GetHornOfPlentyMinutesLeft(const config::Config& config, game::DateTime now) const;
};

}  // namespace protomodel::player::inventory
