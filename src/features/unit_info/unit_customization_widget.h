// The skins of the unit that stands in the hangar. A tap puts one on the model; the buttons wear it or buy it.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "features/hangar/hangar_controller.h"
#include "features/unit_info/customization_slot.h"
#include "platform/tasks/one_at_a_time.h"
#include "platform/ui/scroll_view.h"

namespace game::unit_info {

// The level of the current battle pass that gives the skin.
std::optional<int> FindBattlePassBlock(const std::string& skinId);

class UIUnitCustomizationWidget final : public Component {
 public:
  Event<bool> OnSkinApplying;  // begins, and ends however it goes

  void Setup(Ref<hangar::HangarController> hangarController, std::string unitId,
             std::function<void(const std::string& skinId)> onNewSkinBought);
  Task<> Show();
  Task<> SelectSkin(std::string skinId);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override;
  void OnDisable() override { _onProfile.End(); }

 private:
  void UpdateSlots();
  void AddSlot(UICustomizationItemSlot::Model model);
  Ref<UICustomizationItemSlot> GetChosenSkin() const;
  Task<> BringChosenSkinIntoSight();
  void UpdateButton(const UICustomizationItemSlot& slot);
  void SetBattlePassBlock(const std::string& skinId);
  void OnProfileChange();

  Task<> OnClickApply();
  Task<> OnClickBuy();
  Task<> BuySkinHandler(std::string skinId);
  Task<> OpenBattlePassWindow();

  Ref<UICustomizationMetaLabel> _label;
  Ref<UIButton> _applyButton;
  Ref<GameObject> _appliedButton;
  Ref<GameObject> _lockedButton;
  Ref<UIButton> _buyButton;
  Ref<Label> _buyButtonPrice;
  Color _enoughTextColor;
  Color _notEnoughTextColor;
  Ref<CustomizationSlotPool> _slotPool;
  Ref<ScrollView> _scrollRect;
  Ref<Transform> _slotsTransform;
  Ref<GameObject> _battlePassBlock;
  Ref<UIButton> _openBattlePassButton;

  Ref<hangar::HangarController> _hangarController;
  std::string _unitId;
  std::function<void(const std::string&)> _onNewSkinBought;
  std::vector<Ref<UICustomizationItemSlot>> _pooledSlots;
  std::string _selectedSkinId;
  int _battlePassBlockId = -1;
  OneAtATime _request;
  Subscription _onProfile;
};

}  // namespace game::unit_info
