// One skin in a unit's list of skins.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "framework/pools/local_pool.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "ui/items/card_parts.h"
#include "ui/items/rarity_views.h"
#include "ui/items/skin_bonuses.h"
#include "ui/widgets/button.h"

namespace game::unit_info {

// Displays one skin and passes a click on its button to the callback given to Setup. The slot
// comes from a pool: OnRelease drops the callback, so a released slot ignores clicks until Setup
// gives it a new one. The model stays with the slot, and its owner reads it back through GetModel
// to find the slot of a skin.
class UICustomizationItemSlot final : public Component, public Implements<IBaseLocalPoolCallbacks> {
 public:
  struct Model {
    std::string UnitId;
    std::string SkinId;  // empty for the unit's default look
    bool IsSelected = false;
    bool IsChosen = false;  // the card wears it
    bool IsLocked = false;
    bool IsAvailableToBuy = false;
    bool IsNew = false;
    int Price = 0;
    protomodel::cards::Rarity Rarity{};
  };

  const Model& GetModel() const { return _model; }
  void Setup(Model model, std::function<void()> onClick);
  void SetSelected(bool isSelected);

  void OnSpawn() override {}
  void OnRelease() override { _onClick = nullptr; }
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override { _button->Clicked.Subscribe(this, &UICustomizationItemSlot::OnClick); }

 private:
  void OnClick() {
    // Runs a copy, because the handler may release this very slot. OnRelease would then clear
    // _onClick and destroy the function in the middle of its own call.
    if (const auto onClick = _onClick) onClick();
  }
  void ShowIcon();

  Ref<UIButton> _button;
  Ref<Image> _objectImage;
  std::vector<Ref<UIRarityView>> _rarityViews;
  Ref<SkinBonuses> _skinBonuses;
  Ref<GameObject> _selected;
  Ref<GameObject> _chosen;
  Ref<GameObject> _locked;
  Ref<UICardFlag> _cardFlag;
  Ref<GameObject> _priceHolder;
  Ref<Label> _priceLabel;

  Model _model;
  std::function<void()> _onClick;
};

class CustomizationSlotPool final : public BaseLocalPool<UICustomizationItemSlot> {};

}  // namespace game::unit_info
