#include "features/collection/cards/element_ids.h"

namespace game::collection {

void TutorialCardIdUpdater::Visit(Fields& fields) {
  CardSlotIdUpdater::Visit(fields);
  fields("_riflemanCardId", _riflemanCardId);
  fields("_metaTutorialCardId", _metaTutorialCardId);
}

void MetaCardDeckSlotUIObjectIdUpdater::UpdateObjectId(const CardSlot& slot) {
  uiObject->UpdateId(slot.Id() == _riflemanCardId ? UIElementId::WidgetMetaCards_DeckSlot_Rifleman
                                                  : UIElementId::WidgetMetaCards_DeckSlot);
}

void MetaCardUIObjectIdUpdater::UpdateObjectId(const CardSlot& slot) {
  if (slot.Id() == _metaTutorialCardId) uiObject->UpdateId(UIElementId::MetaCard_MetaTutorialCard);
  if (slot.Id() == _riflemanCardId)
    uiObject->UpdateId(slot.InDeck() ? UIElementId::WidgetMetaCards_DeckSlot_Rifleman
                                     : UIElementId::MetaCard_RiflemanCard);
}

void MetaCardUseButtonUIObjectIdUpdater::UpdateObjectId(const CardSlot& slot) {
  if (slot.Id() == _metaTutorialCardId) uiObject->UpdateId(UIElementId::MetaCard_MetaTutorialUseCardBtn);
}

}  // namespace game::collection
