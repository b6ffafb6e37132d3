// Give the cards that tutorials speak of element ids of their own.
#pragma once

#include <string>

#include "features/collection/cards/card_slot.h"

namespace game::collection {

class TutorialCardIdUpdater : public CardSlotIdUpdater {
 public:
  void Visit(Fields& fields) override;

 protected:
  std::string _riflemanCardId = "USA_Rifleman";
  std::string _metaTutorialCardId = "USA_Flamethrower";
};

class MetaCardDeckSlotUIObjectIdUpdater final : public TutorialCardIdUpdater {
 public:
  void UpdateObjectId(const CardSlot& slot) override;
};

// Of the button that selects a card, and of the one that takes it into the deck. Other cards keep the template's id.
class MetaCardUIObjectIdUpdater final : public TutorialCardIdUpdater {
 public:
  void UpdateObjectId(const CardSlot& slot) override;
};

class MetaCardUseButtonUIObjectIdUpdater final : public TutorialCardIdUpdater {
 public:
  void UpdateObjectId(const CardSlot& slot) override;
};

}  // namespace game::collection
