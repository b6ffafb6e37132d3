/*
 * Orders card slots by chaining rules, then tells the slots their new places. A rule turns a slot
 * into a key, and one shared stable sort does the rest, so equal slots keep the order that the
 * rule before gave them. The last rule in a chain therefore weighs most, and earlier ones only
 * break its ties.
 */
#include "features/collection/cards/inventory_sorter.h"

#include <algorithm>
#include <functional>
#include <tuple>

#include "features/collection/cards/unit_card_slot.h"

namespace game::collection {
namespace {

// The slots with the highest keys come first. A key reads the card's data: once for each slot is enough.
template <class GetKey>
void SortByKey(CardSlots& cards, GetKey getKey) {
  using Key = decltype(getKey(*cards.front()));
  std::vector<std::tuple<Key, int, Ref<CardSlot>>> keyed;
  // Places run -1, -2, -3, so among equal keys the slot that stood first is the greatest. No two
  // places match, so the Refs are never compared.
  for (int place = 0; const auto& card : cards) keyed.emplace_back(getKey(*card), --place, card);
  std::ranges::sort(keyed, std::greater());
  std::ranges::transform(keyed, cards.begin(), [](const auto& entry) { return std::get<Ref<CardSlot>>(entry); });
}

}  // namespace

void LevelCardSlotSorter::Sort(CardSlots& cards) {
  SortByKey(cards, [](const CardSlot& card) { return std::tuple(card.Level(), card.SubLevel(), card.Rarity()); });
}

void LockedCardSlotSorter::Sort(CardSlots& cards) {
  SortByKey(cards, [](const CardSlot& card) { return !card.IsLocked(); });
}

void MaxLevelCardSlotSorter::Sort(CardSlots& cards) {
  SortByKey(cards, [](const CardSlot& card) { return !card.IsMaxLevel; });
}

void RarityCardSlotSorter::Sort(CardSlots& cards) {
  SortByKey(cards, [](const CardSlot& card) { return card.Rarity(); });
}

void TierCardSlotSorter::Sort(CardSlots& cards) {
  SortByKey(cards, [](const CardSlot& card) { return card.Tier(); });
}

void TypeCardSlotSorter::Sort(CardSlots& cards) {
  SortByKey(cards, [](const CardSlot& card) {
    // All other kinds share one key, so they stay in their order behind the generals.
    const bool isGeneral = card.Kind() == CardSlotKind::General;
    return isGeneral ? std::tuple(true, card.Level(), card.ShardsOwned) : std::tuple(false, 0, 0);
  });
}

void UnitTypeCardSlotSorter::Sort(CardSlots& cards) {
  SortByKey(cards, [](const CardSlot& card) {
    const auto* const unit = dynamic_cast<const UnitCardSlot*>(&card);
    // The type is negated because the sort is descending: type 1 gives -1 and comes before type 2
    // with -2.
    return unit ? std::tuple(false, -static_cast<int>(unit->Type()), unit->Rarity())
                : std::tuple(true, 0, protomodel::cards::Rarity::NoRarity);
  });
}

InventorySorter::InventorySorter(std::vector<std::shared_ptr<ICardSlotSorter>> sorters) {
  for (auto& sorter : sorters) {
    // typeid gives the concrete rule only through a reference to the object; the pointer's own
    // type would be the same for all.
    const auto& known = *sorter;
    _sorters[typeid(known)] = std::move(sorter);
  }
}

void InventorySorter::Sort(const std::vector<std::type_index>& sorters, CardSlots& cards) const {
  // Checked before the first rule runs, so that an unknown one leaves the list untouched, not half
  // sorted.
  if (!std::ranges::all_of(sorters, [&](const auto& type) { return _sorters.contains(type); })) return;
  for (const auto& type : sorters) _sorters.at(type)->Sort(cards);
  PlaceCardsInPlace(cards);
}

void InventorySorter::PlaceCardsInPlace(const CardSlots& cards) {
  for (int index = 0; const auto& card : cards) card->PlaceCardToIndex(index++);
}

}  // namespace game::collection
