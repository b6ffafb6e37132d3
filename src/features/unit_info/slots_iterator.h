#pragma once

#include "features/collection/cards/card_slot.h"

namespace game::unit_info {

// Finds the cards beside the shown one: in the deck when it was opened from there, else in the list of all cards.
class SlotsIterator {
 public:
  using Slot = Ref<collection::CardSlot>;

  void SetSlot(Slot slot) { _cardSlot = slot; }  // The neighbours stay until UpdateCardSlots.
  void UpdateCardSlots();
  Slot PrevSlot() const { return _prevCardSlot; }  // null without one
  Slot NextSlot() const { return _nextCardSlot; }

 private:
  Slot GetSideCardSlot(int step) const;

  Slot _cardSlot;
  Slot _prevCardSlot;
  Slot _nextCardSlot;
};

}  // namespace game::unit_info
