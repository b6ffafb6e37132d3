/*
 * Answers questions about a player's cards, decks, mastery and horn of plenty, and edits the
 * current deck in place. Deck methods go from the selected nation to its presets and on to the
 * selected deck, which they share rather than copy, so even const methods hand out something that
 * can be changed. Limits and card facts come from the config passed in.
 */
#include "protomodel/player/inventory/inventory.h"

#include <algorithm>

#include "framework/time/time_service.h"
#include "platform/core/errors.h"
#include "platform/core/text.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/deck.proto.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/clock.h"
#include "protomodel/config/config.h"
#include "protomodel/mastery/mastery.proto.h"
#include "protomodel/player/inventory/horn_of_plenty.proto.h"
#include "protomodel/progress/progress.proto.h"

namespace protomodel::player::inventory {
namespace {

std::int64_t HornOfPlentyFillingTime(const config::Config& config) {
  constexpr std::int64_t kLongest = 1'000'000'000;  // comes from outside: the product must not overflow
  return std::clamp<std::int64_t>(config.common.OrEmpty().hornOfPlentyFillingMinutes, 0, kLongest) * kMinute;
}

}  // namespace

cards::Nation Inventory::SelectedNation() const { return deckSet.OrEmpty().selected; }
void Inventory::SetSelectedNation(cards::Nation nation) { deckSet.Set().selected = nation; }

int Inventory::LevelByNation(cards::Nation nation) const {
  // A missing nation and a negative number both read as 0.
  return std::max(progress.OrEmpty().levelByNation.Get(nation), 0);
}

std::int64_t Inventory::ExperienceByNation(cards::Nation nation) const {
  return std::max<std::int64_t>(progress.OrEmpty().experienceByNation.Get(nation), 0);
}

void Inventory::FillAvailableNationsNonAlloc(const config::Config& config,
                                             std::vector<cards::Nation>& availableNations) const {
  availableNations.clear();
  for (const auto& [id, owned] : cards) {
    const auto& card = config.GetAvailableCards().Get(id);
    // Owned cards that the config doesn't offer are skipped as well, before their fields are read.
    if (!card || card->type == cards::CardType::Fortification || card->type == cards::CardType::Infrastructure)
      continue;
    if (std::ranges::find(availableNations, card->nation) == availableNations.end())
      availableNations.push_back(card->nation);
  }
}

std::pair<int, std::shared_ptr<cards::Deck>> Inventory::GetCurrentDeck() const {
  const auto& presets = deckSet.OrEmpty().byNation.At(SelectedNation());
  return {presets->selectedIndex, presets->byIndex.At(presets->selectedIndex).Hold()};
}

// The temporary pointer is gone on return, but the deck set still holds the deck. The reference is
// good only as long as that deck stays there.
std::vector<String>& Inventory::GetCurrentDeckCards() const { return GetCurrentDeck().second->cardIds; }

std::shared_ptr<cards::General> Inventory::GetCurrentGeneral() const {
  return generals.Get(GetCurrentDeck().second->generalCardId).Hold();
}

std::shared_ptr<cards::Deck> Inventory::GetCurrentNationDeck(cards::Nation nation) const {
  // Unlike GetCurrentDeck, a missing nation or deck gives null here, not an error.
  const auto& presets = deckSet.OrEmpty().byNation.Get(nation).OrEmpty();
  return presets.byIndex.Get(presets.selectedIndex).Hold();
}

bool Inventory::TrySwitchDeck(int index) {
  auto& presets = deckSet.Set().byNation.At(SelectedNation());
  // Relies on presets keyed from 0 without gaps: with three of them, 2 is accepted and 3 refused.
  if (index < 0 || index >= static_cast<int>(presets->byIndex.size())) return false;
  presets->selectedIndex = index;
  return true;
}

void Inventory::ReplaceCurrentGeneral(std::string id) { GetCurrentDeck().second->generalCardId = id; }

void Inventory::PlaceCardInDeckAtIndex(std::string id, int targetIndex) {
  if (targetIndex < 0) throw game::ArgumentOutOfRangeException("targetIndex");
  auto& cardIds = GetCurrentDeckCards();
  const auto at = static_cast<std::size_t>(targetIndex);
  // Inserting beyond the end isn't allowed, so the gap is filled first: two cards and index 4 give
  // two empty slots, then the new card.
  if (cardIds.size() < at) cardIds.resize(at);
  cardIds.insert(cardIds.begin() + targetIndex, id);
}

void Inventory::RemoveEmptyFromDeckCards() { std::erase(GetCurrentDeckCards(), ""); }

int Inventory::GetFirstEmptySlotInDeck(const config::Config& config) const {
  const auto& cardIds = GetCurrentDeckCards();
  // Without an empty slot this is the deck's size, the next free place: 5 cards of at most 8 give
  // 5, and 8 give -1.
  const auto slot = static_cast<int>(std::ranges::find(cardIds, "") - cardIds.begin());
  return slot < config.deckSettings.OrEmpty().maxCards ? slot : -1;
}

bool Inventory::HasAnyMasteryCard() const {
  return std::ranges::any_of(masteryPointsByCard, [](const auto& points) { return points.second->amount > 0; });
}

int Inventory::GetMasteryPoints(std::string_view cardId) const {
  // The id is lowered before the lookup, so keys must be stored in lower case.
  return masteryPointsByCard.Get(game::ToLower(cardId)).OrEmpty().amount;
}

float Inventory::GetHornOfPlentyProgress(const config::Config& config) const {
  if (!hornOfPlenty) return 0;
  const auto elapsed = static_cast<double>(SynchronizedNow() - InCalendar(hornOfPlenty->refreshed));
  const auto fillingTime = static_cast<double>(HornOfPlentyFillingTime(config));
  // A refresh that lies ahead of the clock counts as empty.
  if (elapsed < 0) return 0;
  // With a filling time of 0 the comparison fails, so the horn is full and nothing is divided by
  // zero.
  return elapsed < fillingTime ? static_cast<float>(elapsed / fillingTime) : 1;
}

std::int64_t Inventory::GetHornOfPlentyMinutesLeft(const config::Config& config, game::DateTime now) const {
  const auto full = EndOf(hornOfPlenty.OrEmpty().refreshed, HornOfPlentyFillingTime(config));
  // Division drops the fraction, so less than a minute gives 0; a minute or more after filling,
  // the result is negative.
  return (full - game::ToEpochMilli(now)) / kMinute;
}

}  // namespace protomodel::player::inventory
