#include "features/unit_info/slots_iterator.h"

#include <algorithm>
#include <vector>

#include "protomodel/cards/deck.proto.h"

namespace game::unit_info {
namespace {

using Slot = SlotsIterator::Slot;

// The slots of a deck, or of the list, stand side by side in the order in which they are seen.
std::vector<Slot> Siblings(Slot slot) {
  return slot->GetTransform()->Parent()->GetComponentsInChildren<collection::CardSlot>(true);
}

Slot FindInDeck(Slot slot, int step) {
  const auto& ids = slot->GetInventory()->GetCurrentDeckCards();
  const auto slots = Siblings(slot);
  for (auto i = std::ranges::find(ids, slot->Id()) - ids.begin() + step; i >= 0 && i < std::ssize(ids); i += step) {
    const auto& id = ids[static_cast<std::size_t>(i)];
    const auto found = std::ranges::find_if(slots, [&](const Slot& other) { return other->Id() == id; });
    if (!id.empty() && found != slots.end()) return *found;
  }
  return nullptr;
}

// Generals may stand before the units.
Slot FindInInventory(Slot slot, int step) {
  const auto slots = Siblings(slot);
  const auto next = std::ranges::find(slots, slot) - slots.begin() + step;
  if (next < 0 || next >= std::ssize(slots)) return nullptr;
  const auto& other = slots[static_cast<std::size_t>(next)];
  return other->Kind() == collection::CardSlotKind::General ? nullptr : other;
}

}  // namespace

void SlotsIterator::UpdateCardSlots() {
  _prevCardSlot = GetSideCardSlot(-1);
  _nextCardSlot = GetSideCardSlot(1);
}

Slot SlotsIterator::GetSideCardSlot(int step) const {
  if (!_cardSlot) return nullptr;
  return _cardSlot->InDeck() ? FindInDeck(_cardSlot, step) : FindInInventory(_cardSlot, step);
}

}  // namespace game::unit_info
