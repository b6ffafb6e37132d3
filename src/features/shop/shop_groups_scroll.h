// The shop's column of groups, and the buttons that lead to them.
#pragma once

#include <memory>
#include <vector>

#include "features/shop/shop_group_view.h"
#include "platform/ui/scroll_view.h"
#include "ui/widgets/toggle_buttons.h"
#include "ui/windows/ui_object.h"

namespace game::shop {

class ShopGroupButton final : public Component {
 public:
  Event<ShopGroup> GroupButtonClick;

  ShopGroup Group() const { return _group; }
  void SetActive(bool value);
  void UpdateFreeSlotsCounter(int freeSlotsAmount) { _counter->SetValue(freeSlotsAmount); }
  void ToggleSelection(bool value) { _selected->SetActive(value); }
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void OnClick();

  ShopGroup _group{};
  Ref<UIObject> _uiObject;
  Ref<UIButton> _button;
  Ref<GameObject> _selected;
  Ref<UINotificationCounter> _counter;
  bool _isActive = true;
};

// The selected group follows what is seen. A click or a call scrolls to a group, until the player takes over.
class ShopGroupsScroll final : public UIBehaviour {
 public:
  Event<ShopGroup> GroupReached;  // by the key, or through one of its items

  void Init(std::vector<Ref<ShopGroupView>> groups);
  void UpdateButtons();  // a group without anything to show has none

  bool Has(ShopGroup group) const { return static_cast<bool>(Find(group)); }
  ShopGroup CurrentGroup() const { return _currentGroup; }
  // The bank as a whole begins with its first group.
  void ScrollToGroup(ShopGroup group, bool immediately);
  bool ScrollToItem(const std::string& itemId);  // whether it is here
  void ScrollToNextGroup();
  void ScrollToStart();
  void ScrollVertical(float units);

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnLateFrame() override;

 private:
  Ref<ShopGroupView> Find(ShopGroup group) const;
  float TopOf(Ref<RectTransform> area) const;  // from the content's top
  float Position() const { return _scroll->Content()->AnchoredPosition().y; }
  void MoveTo(float position);
  void SnapTo(Ref<RectTransform> area, bool immediately);
  void SetGroup(ShopGroup group);
  void ShowSelectedButton();
  void SelectWhatIsSeen();
  void KeepPlace();

  Ref<ScrollView> _scroll;
  Ref<ScrollView> _tabs;
  std::vector<Ref<ShopGroupButton>> _buttons;
  float _speed = 12;  // of the way that is left, each second

  std::vector<Ref<ShopGroupView>> _groups;
  std::vector<Subscription> _clicks;
  ShopGroup _currentGroup = ShopGroup::DailyOffers;
  Ref<RectTransform> _target;  // null unless the column is moving to it
  float _lastPosition = 0;
  float _lastTop = 0;  // of the current group
};

}  // namespace game::shop
