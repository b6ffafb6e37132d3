// The rules by which lists of cards are ordered. Screens put several of them one after another:
//
//   sorter->Sort<LevelCardSlotSorter, MaxLevelCardSlotSorter>(slots);
#pragma once

#include <memory>
#include <typeindex>
#include <unordered_map>
#include <vector>

#include "features/collection/cards/card_slot.h"

namespace game::collection {

using CardSlots = std::vector<Ref<CardSlot>>;

// Slots that are equal under a rule keep their order.
class ICardSlotSorter : public virtual Object {
 public:
  virtual void Sort(CardSlots& cards) = 0;
};

struct LevelCardSlotSorter final : Implements<ICardSlotSorter> {  // then by sub-level, then by rarity
  void Sort(CardSlots& cards) override;
};
struct LockedCardSlotSorter final : Implements<ICardSlotSorter> {  // locked cards last
  void Sort(CardSlots& cards) override;
};
struct MaxLevelCardSlotSorter final : Implements<ICardSlotSorter> {  // cards at their last level last
  void Sort(CardSlots& cards) override;
};
struct RarityCardSlotSorter final : Implements<ICardSlotSorter> {
  void Sort(CardSlots& cards) override;
};
struct TierCardSlotSorter final : Implements<ICardSlotSorter> {
  void Sort(CardSlots& cards) override;
};
struct TypeCardSlotSorter final : Implements<ICardSlotSorter> {  // generals first, the most advanced at the front
  void Sort(CardSlots& cards) override;
};
struct UnitTypeCardSlotSorter final : Implements<ICardSlotSorter> {  // generals, then units by their class and rarity
  void Sort(CardSlots& cards) override;
};

class InventorySorter final : public Object {
 public:
  explicit InventorySorter(std::vector<std::shared_ptr<ICardSlotSorter>> sorters);

  // Applies the rules in their order, and gives each slot its place among its parent's children.
  template <class... Sorters>
  void Sort(CardSlots& cards) const {
    Sort({typeid(Sorters)...}, cards);
  }
  // Does nothing when one of them isn't registered.
  void Sort(const std::vector<std::type_index>& sorters, CardSlots& cards) const;

  static void PlaceCardsInPlace(const CardSlots& cards);

 private:
  std::unordered_map<std::type_index, std::shared_ptr<ICardSlotSorter>> _sorters;
};

}  // namespace game::collection
