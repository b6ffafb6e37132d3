// Hands out slots of either kind from the pools that stand beside it.
#pragma once

#include <concepts>

#include "features/collection/cards/general_card_slot.h"
#include "features/collection/cards/unit_card_slot.h"

namespace game::collection {

class CardSlotResolver final : public Component {
 public:
  // Null when the pool's cards are of another class.
  template <class T>
  Ref<T> GetOrCreate(Ref<Transform> parent) {
    if constexpr (std::derived_from<T, GeneralCardSlot>)
      return Typed<T>(_generalsCardsPool->GetOrCreate(parent));
    else
      return Typed<T>(_unitsCardsPool->GetOrCreate(parent));
  }

  void Release(Ref<CardSlot> card) {
    if (!card) return;
    if (const auto general = card->As<GeneralCardSlot>())
      _generalsCardsPool->Release(general);
    else if (const auto unit = card->As<UnitCardSlot>())
      _unitsCardsPool->Release(unit);
  }

  void Visit(Fields& fields) override {
    fields("_generalsCardsPool", _generalsCardsPool);
    fields("_unitsCardsPool", _unitsCardsPool);
  }

 private:
  template <class T, class Slot>
  static Ref<T> Typed(Ref<Slot> slot) {
    return slot->template As<T>();
  }

  Ref<GeneralCardSlotPool> _generalsCardsPool;
  Ref<UnitCardSlotPool> _unitsCardsPool;
};

}  // namespace game::collection
