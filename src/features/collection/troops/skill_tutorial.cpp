/*
 * Walks through the deck's unit cards and then the inventory's, and marks the first resting unit
 * card that the tutorial provider accepts.
 */
#include "features/collection/troops/skill_tutorial.h"

#include "features/collection/troops/deck_view.h"
#include "features/collection/troops/inventory_view.h"
#include "framework/locators/global_services.h"
#include "ui/items/higher_services.h"

namespace game::collection {

void ShowSkillTutorial(const DeckView& deck, const InventoryView& inventory) {
  const auto tutorial = GlobalServices::Get<ISkillTutorialProvider>();
  CardSlots slots(deck.UnitCardSlots().begin(), deck.UnitCardSlots().end());
  slots.insert(slots.end(), inventory.Cards().begin(), inventory.Cards().end());

  bool isSearching = tutorial->CanStartTutorial();
  // One selected card anywhere ends the search, so this must be known before the first slot is
  // marked.
  for (const auto& slot : slots) isSearching = isSearching && slot->State() != CardSlotState::Selected;
  for (const auto& slot : slots) {
    const auto unit = slot->As<UnitCardSlot>();
    const bool isResting = slot->State() == CardSlotState::Normal || slot->State() == CardSlotState::InUse;
    const auto card = isSearching && isResting && unit ? unit->Model() : nullptr;
    const bool isShown = card && tutorial->IsCardEligibleForTutorial(*card);
    // Runs for each slot, also after the hit, so that a mark from an earlier call is taken away.
    slot->SetTutorialState(isShown);
    isSearching = isSearching && !isShown;
  }
}

}  // namespace game::collection
