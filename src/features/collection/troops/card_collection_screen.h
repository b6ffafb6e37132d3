// The deck editor of the troops window. It works on a copy of the player's inventory, which all its views share, and
// sends the decks to the backend when it is asked to save.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "features/collection/nation/nation_info_button.h"
#include "features/collection/troops/deck_view.h"
#include "features/collection/troops/inventory_view.h"
#include "features/collection/troops/nation_switcher.h"
#include "ui/effects/popup_tween_animation.h"
#include "ui/widgets/pointer_events.h"

namespace game {
class ProfileChangedEvent;
}

namespace game::collection {

class CardCollectionScreen final : public Component {
 public:
  Event<protomodel::cards::Nation> OnGoToNationInfo;

  void Initialize(CardSlot::GoToEvents onGoToEventsWindow);  // with a new copy
  void UpdateInventory();                                    // takes over all but the decks from the profile
  Task<> SaveCurrentDeck();
  void Release();  // the slots of generals

  bool IsCardSelected() const { return static_cast<bool>(_selectedSlot); }
  bool HasConqueror() const;
  void TrySelectNextNation() { _nationSwitcher->TrySelectNextNation(); }
  void TrySelectNextCard(bool isReverse);
  void InventoryScrollShift(float shift) { _inventoryView->ScrollShift(shift); }
  void ResetSelectedCard();

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override;
  void OnDisable() override;

 private:
  using Inventory = CardSlot::Inventory;

  void OnSelected(const ICardSlotHandler::SelectedEvent& event) { _selectedSlot = event.Slot; }
  void OnDeselected(const ICardSlotHandler::DeselectedEvent&) { _selectedSlot = nullptr; }
  void OnCardPlaced(const ICardSlotHandler::PlaceEvent& event);
  void OnCardReplaced(const ICardSlotHandler::ReplaceEvent& event);
  void OnCardTaken(const ICardSlotHandler::TakeEvent& event);
  void OnCardRemoved(const ICardSlotHandler::RemoveEvent& event);
  void OnDeckSwitched(const DeckSwitchedEvent&) { ShowNewDeck(); }
  void OnNationSwitched(const NationSwitchedEvent& event);
  void OnProfileChanged();
  bool TakeDecksOfOthers(const Inventory& inventory);
  void OnSlotStateChanged(CardSlotState previous, CardSlotState state) const;
  void OnPressedBeside(PointerEvent&) { ResetSelectedCard(); }

  void Place(Ref<CardSlot> deckSlot, Ref<CardSlot> card, std::optional<UIElementId> tutorialId);
  void Replace(Ref<CardSlot> deckSlot, Ref<CardSlot> card);
  void FinishEdit();
  Task<> RedrawDeckLater();
  void ShowNewDeck();
  void TryFillDeck();
  std::vector<std::string> GetAutofilledDeck() const;
  void UpdateWarning() const;
  void UpdateNationInfoButton();
  Task<> TellTutorial(std::optional<UIElementId> id);

  Ref<DeckView> _deckView;
  Ref<GameObject> _warningNoConqueror;
  Ref<NationSwitcher> _nationSwitcher;
  Ref<NationInfoButtonView> _nationInfoButton;
  Ref<InventoryView> _inventoryView;
  Ref<DeckSwitcher> _deckSwitcher;
  Ref<UIElementsFadeInAnimator> _animator;
  int _delayAfterUpdate = 500;                          // milliseconds, before the deck is shown in its order
  std::vector<Ref<PointerEvents>> _deselectionSources;  // a touch there, or a drag, leaves no card selected

  std::shared_ptr<Inventory> _inventory;
  std::shared_ptr<const Inventory> _shown;  // the profile's, as the cards show it
  std::vector<std::string> _shownOffers;    // whose signs the cards may have
  std::int64_t _shownCoins = 0;             // for which the cards offer a training
  protomodel::Map<std::string, std::string> _skins;
  Ref<CardSlot> _selectedSlot;
  CardSlot::GoToEvents _onGoToEventsWindow;
  protomodel::Part<protomodel::cards::DeckSet> _unsavedDecks;  // that the backend didn't take the last time
  std::string _player;                                         // whose inventory and decks they are
  LatestLoad _redraw;
  Subscription _onProfile;
};

}  // namespace game::collection
