/*
 * Chooses a UI element id for a slot from the id of the card it shows, so that tutorials can find
 * their cards. The two card ids compared are fields, so their defaults can be replaced through
 * Visit.
 */
#include "features/collection/cards/element_ids.h"

namespace game::collection {

void TutorialCardIdUpdater::Visit(Fields& fields) {
  CardSlotIdUpdater::Visit(fields);
  fields("_riflemanCardId", _riflemanCardId);
  fields("_metaTutorialCardId", _metaTutorialCardId);
}

// A slot shows one card after another, and most of them have the same id.
void TutorialCardIdUpdater::SetId(UIElementId id) {
  if (uiObject->Id() != id) uiObject->UpdateId(id);
}

void MetaCardDeckSlotUIObjectIdUpdater::UpdateObjectId(const CardSlot& slot) {
  uiObject->UpdateId(slot.Id() == _riflemanCardId ? UIElementId::WidgetMetaCards_DeckSlot_Rifleman
                                                  : UIElementId::WidgetMetaCards_DeckSlot);
}

void MetaCardUIObjectIdUpdater::UpdateObjectId(const CardSlot& slot) {
  using enum UIElementId;
  // The rifleman's id also depends on where he is shown: in the deck he takes the id of the deck
  // slot.
  const auto ofRifleman = slot.InDeck() ? WidgetMetaCards_DeckSlot_Rifleman : MetaCard_RiflemanCard;
  // The meta tutorial's card is tested first and keeps its id in the deck too.
  SetId(slot.Id() == _metaTutorialCardId ? MetaCard_MetaTutorialCard
        : slot.Id() == _riflemanCardId   ? ofRifleman
                                         : WidgetMetaCards_Card);
}

void MetaCardUseButtonUIObjectIdUpdater::UpdateObjectId(const CardSlot& slot) {
  using enum UIElementId;
  SetId(slot.Id() == _metaTutorialCardId ? MetaCard_MetaTutorialUseCardBtn : MetaCard_UseCardBtn);
}

}  // namespace game::collection
