// The current deck as a row, and the switches for its nation's presets.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "features/collection/cards/general_card_slot.h"
#include "features/collection/cards/inventory_sorter.h"
#include "features/collection/cards/unit_card_slot.h"

namespace game::collection {

class DeckView final : public Component {
 public:
  using InventoryPtr = std::shared_ptr<CardSlot::Inventory>;

  void Initialize(InventoryPtr inventory, CardSlot::GoToEvents onGoToEventsWindow,
                  CardSlot::StateChanged onSlotStateChanged);
  void SetCards();       // all places at once
  Task<> UpdateCards();  // the places whose cards have changed, one card fading into the other
  void InitializeSlot(Ref<CardSlot> slot, std::string id);  // with another card, at once
  // The cards' figures and skins. `wornSkins` are those that are shown.
  void UpdateInventory(const protomodel::Map<std::string, std::string>& wornSkins);
  void UpdateFigures();  // the same with the skins as they are, and without taking the selection away
  void ResetUnitCardSlotsState();

  Ref<GeneralCardSlot> GeneralSlot() const { return _generalCard; }
  const std::vector<Ref<UnitCardSlot>>& UnitCardSlots() const { return _unitCardSlots; }
  Ref<UnitCardSlot> TryGetFreeUnitCardSlot() const;  // null when the deck is full

  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  void OnDisable() override;

 private:
  Ref<GeneralCardSlot> _generalCard;
  std::vector<Ref<UnitCardSlot>> _unitCardSlots;  // as many as a deck can hold
  InventoryPtr _inventory;
  CardSlot::GoToEvents _onGoToEventsWindow;
  CardSlot::StateChanged _onSlotStateChanged;
};

class DeckSwitch final : public Component {
 public:
  void Initialize(int index, std::shared_ptr<CardSlot::Inventory> inventory);
  void UpdateLook();  // selected or not, as the inventory says
  void SwitchDeck();
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  Ref<GameObject> _selected;
  std::vector<Ref<Label>> _texts;
  Ref<UIButton> _switchButton;
  Ref<UIObject> _uiObject;
  std::shared_ptr<CardSlot::Inventory> _inventory;
  int _index = -1;
};

class DeckSwitcher final : public Component {
 public:
  void Initialize(std::shared_ptr<CardSlot::Inventory> inventory);
  void Visit(Fields& fields) override { fields("_toggleTemplate", _toggleTemplate); }

 protected:
  void OnEnable() override;
  void OnDisable() override;

 private:
  void UpdateToggles();

  Ref<DeckSwitch> _toggleTemplate;  // the first of the switches
  std::vector<Ref<DeckSwitch>> _toggles;
};

}  // namespace game::collection
