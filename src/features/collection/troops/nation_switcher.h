// One switch for each nation of the game. Those without any card of the player are locked.
#pragma once

#include <memory>
#include <vector>

#include "features/collection/cards/card_slot.h"
#include "ui/widgets/button.h"

namespace game::collection {

class NationSwitch final : public Component {
 public:
  using InventoryPtr = std::shared_ptr<CardSlot::Inventory>;

  void Initialize(protomodel::cards::Nation nation, InventoryPtr inventory, bool isLocked);
  protomodel::cards::Nation Nation() const { return _nation; }
  bool IsLocked() const { return _isLocked; }
  void UpdateLook();
  bool TrySwitchDeck();  // not to a locked nation
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void OnClick();
  void ShowTooltip();

  Ref<GameObject> _selected;
  Ref<GameObject> _locked;
  Ref<UIButton> _switchButton;
  Ref<Image> _tabIcon;
  InventoryPtr _inventory;
  protomodel::cards::Nation _nation{};
  bool _isLocked = false;
};

class NationSwitcher final : public Component {
 public:
  void Initialize(NationSwitch::InventoryPtr inventory);
  void TrySelectNextNation();
  void Visit(Fields& fields) override { fields("_switchProto", _switchProto); }

 protected:
  void OnEnable() override;
  void OnDisable() override;

 private:
  Ref<NationSwitch> _switchProto;  // the first of the switches
  std::vector<Ref<NationSwitch>> _switches;
  NationSwitch::InventoryPtr _inventory;
};

}  // namespace game::collection
