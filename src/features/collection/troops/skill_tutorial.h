#pragma once

namespace game::collection {

class DeckView;
class InventoryView;

// Points to one card that could have a skill, as long as the player has never given one and no card is selected.
void ShowSkillTutorial(const DeckView& deck, const InventoryView& inventory);

}  // namespace game::collection
