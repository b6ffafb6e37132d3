// Give the cards that tutorials speak of element ids of their own.
#pragma once

#include <string>

#include "features/collection/cards/card_slot.h"

namespace game::collection {

class TutorialCardIdUpdater : public CardSlotIdUpdater {
 public:
  void Visit(Fields& fields) override;

 protected:
  void SetId(UIElementId id);

  std::string _riflemanCardId = "USA_Rifleman";
  std::string _metaTutorialCardId = "USA_Flamethrower";
};

class MetaCardDeckSlotUIObjectIdUpdater final : public TutorialCardIdUpdater {
 public:
  void UpdateObjectId(const CardSlot& slot) override;
};

// These two name the button that selects the tutorial's card, and the one that takes it into the deck.
class MetaCardUIObjectIdUpdater final : public TutorialCardIdUpdater {
 public:
  void UpdateObjectId(const CardSlot& slot) override;
};

class MetaCardUseButtonUIObjectIdUpdater final : public TutorialCardIdUpdater {
 public:
  void UpdateObjectId(const CardSlot& slot) override;
};

}  // namespace game::collection
