/*
 * Shows the current deck as a general and a row of unit cards, and lets the player switch between
 * presets. The row and the switches share one inventory, which alone knows the current deck. A
 * click on a switch asks the inventory to change decks, and an event then tells the row and the
 * switches to read it again. A change of nation reaches them in the same way. The row has to be
 * initialized before such an event arrives, because its handler uses the inventory without a
 * check.
 */
#include "features/collection/troops/deck_view.h"

#include <algorithm>

#include "framework/scene/view_extensions.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/template.h"
#include "platform/tasks/combine.h"
#include "protomodel/cards/deck.proto.h"
#include "protomodel/config/config.h"
#include "ui/windows/ui_object.h"
#include "ui/windows/ui_service.h"

namespace game::collection {

void DeckView::Visit(Fields& fields) {
  fields("_generalCard", _generalCard);
  fields("_unitCardSlots", _unitCardSlots);
}

void DeckView::OnEnable() {
  UIService::Subscribe<DeckSwitchedEvent>(this, [this](const DeckSwitchedEvent&) { SetCards(); });
  UIService::Subscribe<NationSwitchedEvent>(this, [this](const NationSwitchedEvent&) { SetCards(); });
}

void DeckView::OnDisable() { UIService::UnsubscribeListener(this); }

void DeckView::Initialize(InventoryPtr inventory, CardSlot::GoToEvents onGoToEventsWindow,
                          CardSlot::StateChanged onSlotStateChanged) {
  _inventory = std::move(inventory);
  _onGoToEventsWindow = std::move(onGoToEventsWindow);
  _onSlotStateChanged = std::move(onSlotStateChanged);
  SetCards();
}

void DeckView::SetCards() {
  const auto deck = _inventory->GetCurrentDeck().second;
  _generalCard->InitializeInDeck(deck->generalCardId, _inventory, 0, _onGoToEventsWindow, _onSlotStateChanged).Forget();
  // Places past the end of the deck are set too: with 5 cards and 8 places the last three get an
  // empty id. That replaces cards left from a longer deck, and TryGetFreeUnitCardSlot looks for
  // the empty id.
  for (std::size_t i = 0; i < _unitCardSlots.size(); ++i)
    _unitCardSlots[i]
        ->InitializeInDeck(i < deck->cardIds.size() ? std::string(deck->cardIds[i]) : "", _inventory,
                           static_cast<int>(i), _onGoToEventsWindow, _onSlotStateChanged)
        .Forget();
}

void DeckView::InitializeSlot(Ref<CardSlot> slot, std::string id) {
  // The slot keeps the place that it already has in the deck; only the card changes.
  slot->InitializeInDeck(std::move(id), _inventory, slot->IndexInDeck(), _onGoToEventsWindow, _onSlotStateChanged)
      .Forget();
}

// The general and the places past the end of the deck are set at once, and a place that already
// has the right card is left alone. Only the others go into the returned task, which ends when the
// last of them has changed.
Task<> DeckView::UpdateCards() {
  const auto deck = _inventory->GetCurrentDeck().second;
  InitializeSlot(_generalCard, deck->generalCardId);
  std::vector<Task<>> swaps;
  for (std::size_t i = 0; i < _unitCardSlots.size(); ++i) {
    const auto slot = _unitCardSlots[i];
    if (i >= deck->cardIds.size())
      InitializeSlot(slot, "");
    else if (slot->Id() != deck->cardIds[i])
      swaps.push_back(slot->UpdateInDeck(deck->cardIds[i], _inventory, static_cast<int>(i), _onGoToEventsWindow,
                                         _onSlotStateChanged));
  }
  return WhenAll(std::move(swaps));
}

void DeckView::UpdateInventory(const protomodel::Map<std::string, std::string>& wornSkins) {
  const UpdateCardData data{.Skins = &wornSkins};
  const auto update = [&data](Ref<CardSlot> slot) {
    slot->UpdateData(data);
    slot->ResetState();
  };
  std::ranges::for_each(_unitCardSlots, update);
  update(_generalCard);
}

void DeckView::UpdateFigures() {
  for (const auto& slot : _unitCardSlots) slot->UpdateData({});
}

void DeckView::ResetUnitCardSlotsState() {
  for (const auto& slot : _unitCardSlots) slot->ResetState();
}

// A release may allow fewer cards than the row has places.
Ref<UnitCardSlot> DeckView::TryGetFreeUnitCardSlot() const {
  // Without settings only the places limit the deck. With maxCards at 7 and a row of 8, a deck of
  // seven cards gives null although a place is still empty.
  const auto& settings = MetaServer::Config()->deckSettings;
  if (settings && std::ssize(_inventory->GetCurrentDeckCards()) >= settings->maxCards) return nullptr;
  const auto free = std::ranges::find_if(_unitCardSlots, [](const auto& slot) { return slot->Id().empty(); });
  return free != _unitCardSlots.end() ? *free : nullptr;
}

void DeckSwitch::Visit(Fields& fields) {
  fields("_selected", _selected);
  fields("_texts", _texts);
  fields("_switchButton", _switchButton, ".");
  fields("_uiObject", _uiObject, ".");
}

void DeckSwitch::OnWake() { _switchButton->Clicked.Subscribe(this, &DeckSwitch::SwitchDeck); }

void DeckSwitch::Initialize(int index, std::shared_ptr<CardSlot::Inventory> inventory) {
  constexpr UIElementId kIds[] = {UIElementId::WidgetMetaCards_Preset1Btn, UIElementId::WidgetMetaCards_Preset2Btn,
                                  UIElementId::WidgetMetaCards_Preset3Btn};
  _inventory = std::move(inventory);
  _index = index;
  for (const auto& text : _texts) text->SetText(TranslateWith("TroopsManagment/DECK", index + 1));
  // There are ids for three presets only. A switch with index 3 or more keeps the id it has.
  if (index < std::ssize(kIds)) _uiObject->UpdateId(kIds[index]);
  UpdateLook();
}

void DeckSwitch::UpdateLook() { SetVisible(_selected, _index == _inventory->GetCurrentDeck().first); }

void DeckSwitch::SwitchDeck() {
  // The event goes out only if the inventory did switch, so a refused click redraws nothing.
  if (_inventory->TrySwitchDeck(_index))
    UIService::RaiseNew<DeckSwitchedEvent>([this](auto& event) { event.SetUp(_index); });
}

void DeckSwitcher::OnEnable() {
  UIService::Subscribe<DeckSwitchedEvent>(this, [this](const DeckSwitchedEvent&) { UpdateToggles(); });
  UIService::Subscribe<NationSwitchedEvent>(this, [this](const NationSwitchedEvent&) { UpdateToggles(); });
}

void DeckSwitcher::OnDisable() { UIService::UnsubscribeListener(this); }

void DeckSwitcher::Initialize(std::shared_ptr<CardSlot::Inventory> inventory) {
  const int presets = MetaServer::Config()->deckSettings.OrEmpty().MaxDeckPresets;
  // The template is itself the first switch, so 3 presets need two copies. A later call keeps the
  // existing switches and adds only what is lacking.
  if (_toggles.empty()) _toggles.push_back(_toggleTemplate);
  while (std::ssize(_toggles) < presets) _toggles.push_back(Instantiate(_toggleTemplate, GetTransform()));
  for (int index = 0; const auto& toggle : _toggles) {
    SetVisible(toggle, index == 0 || index < presets);  // A new configuration may have fewer.
    // Hidden switches get the inventory too, since UpdateToggles goes through all of them and
    // UpdateLook reads it.
    toggle->Initialize(index++, inventory);
  }
}

void DeckSwitcher::UpdateToggles() {
  for (const auto& toggle : _toggles) toggle->UpdateLook();
}

}  // namespace game::collection
