// Give the cards that tutorials speak of element ids of their own.
#pragma once

#include "features/collection/cards/card_slot.h"

namespace game::collection {

class MetaCardDeckSlotUIObjectIdUpdater final : public CardSlotIdUpdater {
 public:
  void UpdateObjectId(const CardSlot& slot) override;
};

// Of the button that selects a card, and of the one that takes it into the deck. Other cards keep the template's id.
class MetaCardUIObjectIdUpdater final : public CardSlotIdUpdater {
 public:
  void UpdateObjectId(const CardSlot& slot) override;
};

class MetaCardUseButtonUIObjectIdUpdater final : public CardSlotIdUpdater {
 public:
  void UpdateObjectId(const CardSlot& slot) override;
};

}  // namespace game::collection
