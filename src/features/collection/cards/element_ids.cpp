#include "features/collection/cards/element_ids.h"

#include <string_view>

namespace game::collection {
namespace {

constexpr std::string_view kRiflemanCardId = "USA_Rifleman";
constexpr std::string_view kMetaTutorialCardId = "USA_Flamethrower";

}  // namespace

void MetaCardDeckSlotUIObjectIdUpdater::UpdateObjectId(const CardSlot& slot) {
  uiObject->UpdateId(slot.Id() == kRiflemanCardId ? UIElementId::WidgetMetaCards_DeckSlot_Rifleman
                                                  : UIElementId::WidgetMetaCards_DeckSlot);
}

void MetaCardUIObjectIdUpdater::UpdateObjectId(const CardSlot& slot) {
  if (slot.Id() == kMetaTutorialCardId) uiObject->UpdateId(UIElementId::MetaCard_MetaTutorialCard);
  if (slot.Id() == kRiflemanCardId)
    uiObject->UpdateId(slot.InDeck() ? UIElementId::WidgetMetaCards_DeckSlot_Rifleman
                                     : UIElementId::MetaCard_RiflemanCard);
}

void MetaCardUseButtonUIObjectIdUpdater::UpdateObjectId(const CardSlot& slot) {
  if (slot.Id() == kMetaTutorialCardId) uiObject->UpdateId(UIElementId::MetaCard_MetaTutorialUseCardBtn);
}

}  // namespace game::collection
